/*
 * Builds the zod fields that the tool schemas share, each with a description for the agent. Apart
 * from requiredText they are optional, so a body builder must expect undefined, and from text also
 * an empty string.
 */
import { z } from 'zod';

const MAX_CURSOR_LENGTH = 2048;

export const requiredText = (description: string) => z.string().min(1).describe(description);
export const text = (description: string) => z.string().optional().describe(description);
export const texts = (description: string) => z.array(z.string()).optional().describe(description);
export const flag = (description: string) => z.boolean().optional().describe(description);
export const amount = (description: string) => z.number().optional().describe(description);

/**
 * Both ends are allowed and fractions are rejected: with 0 and 2 it takes 0, 1, 2 or nothing.
 */
export const wholeNumber = (min: number, max: number, description: string) =>
  z.number().int().min(min).max(max).optional().describe(description);

/**
 * The const type parameter keeps literals written in the call as a union of exact strings; an
 * array declared elsewhere as string[] gives plain string.
 */
export const oneOf = <const Values extends readonly string[]>(values: Values, description: string) =>
  z.enum(values).optional().describe(description);

export const someOf = <const Values extends readonly string[]>(values: Values, description: string) =>
  z.array(z.enum(values)).optional().describe(description);

export const fiberCursorField = z
  .string()
  .max(MAX_CURSOR_LENGTH)
  .optional()
  .describe('Pagination cursor from a previous response');

export const nextPageTokenField = z
  .string()
  .max(MAX_CURSOR_LENGTH)
  .optional()
  .describe('Pagination token from the previous response. Omit for the first page.');

/** The default is only told to the agent; the row's body builder applies it. */
export const fiberPageSizeField = (defaultSize: number, max = 1000) =>
  wholeNumber(1, max, `Results per page (default: ${defaultSize}). Use cursor to paginate.`);
