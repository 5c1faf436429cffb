/*
 * Defines the error that routes throw and turns whatever was thrown into one JSON envelope with a
 * status, a code and a message.
 */
import type { Context } from 'hono';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import { z } from 'zod';

/** Thrown by a route to answer with the failure envelope. */
export class ApiError extends Error {
  constructor(
    readonly status: ContentfulStatusCode,
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

export function notFound(what: string): ApiError {
  return new ApiError(404, 'not_found', `${what} was not found.`);
}

/** For what only the hosted service can do. */
export function needsHostedService(feature: string): ApiError {
  return new ApiError(
    501,
    'not_configured',
    `${feature} needs the hosted service, and this app runs on its local backend.`,
  );
}

export function answerError(error: unknown, c: Context): Response {
  const { status, code, message } = toApiError(error);
  return c.json({ ok: false, error: { code, message } }, status);
}

/**
 * A route can let a failed schema parse through, since it becomes a 400 here. What is neither that
 * nor an ApiError becomes a 500 with its own message, and a thrown value that is no Error, such as
 * a string, gives "Unknown error".
 */
function toApiError(error: unknown): ApiError {
  if (error instanceof ApiError) return error;
  if (error instanceof z.ZodError) return new ApiError(400, 'invalid_request', z.prettifyError(error));
  return new ApiError(500, 'internal', error instanceof Error ? error.message : 'Unknown error');
}
