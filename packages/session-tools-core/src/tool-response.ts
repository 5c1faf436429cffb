/**
 * Builds the answers that tool handlers return, each a single text block with an error flag. The
 * success and error builders go through the plain one and add an empty `structuredContent`, which
 * a plain text response lacks.
 */
export interface ToolResponse {
  content: { type: 'text'; text: string }[];
  structuredContent?: Record<string, never>;
  isError: boolean;
}

export function textResponse(text: string, isError: boolean): ToolResponse {
  return { content: [{ type: 'text', text }], isError };
}

export function successResponse(text: string): ToolResponse {
  return { ...textResponse(text, false), structuredContent: {} };
}

export function errorResponse(message: string): ToolResponse {
  return { ...textResponse(`[ERROR] ${message}`, true), structuredContent: {} };
}

/** The error response for something thrown. */
export function failureResponse(what: string, error: unknown): ToolResponse {
  // An `Error` with an empty message, or a thrown value that is no `Error`, gives "Unknown error".
  return errorResponse(`${what}: ${(error instanceof Error && error.message) || 'Unknown error'}`);
}
