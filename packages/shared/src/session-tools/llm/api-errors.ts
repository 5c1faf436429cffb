/*
 * Turns the error of a failed model request into text that names the status and, where one is
 * known, a remedy. The status picks the remedy, except for a 400, whose cause shows just in its
 * message. An error without a status is told as network trouble or as unexpected.
 */
import { APIConnectionError, APIError } from '@anthropic-ai/sdk';
import { toErrorMessage } from '@ostral/core/errors/error-message';

/**
 * The first match wins, so the order counts: a 400 that speaks of both thinking and content gets
 * the advice on thinking.
 */
const BAD_REQUEST_HINTS: [RegExp, string][] = [
  [
    /thinking/,
    'Thinking mode issue. Try:\n- Use a supported model (Sonnet or Opus)\n- Reduce thinkingBudget\n- Remove thinking=true for this task',
  ],
  [
    /content|image/,
    'Content issue. Try:\n- Reduce attachment sizes with line ranges\n- Check file encodings (UTF-8 required)\n- Verify image format is supported (png, jpg, gif, webp)',
  ],
  [/tool/, 'Tool/schema issue. Try:\n- Simplify outputSchema\n- Use a predefined outputFormat instead'],
];

const UNAVAILABLE = 'API temporarily unavailable.\n- Retry in a few seconds';
const STATUS_HINTS: Record<number, string> = {
  401: 'Authentication failed.\n- Check API key is valid and not expired\n- Verify the key has not been revoked',
  403: 'Access denied.\n- Check API key permissions\n- Verify model access on your plan',
  429: 'Rate limited.\n- Reduce parallel call_llm calls\n- Wait a few seconds before retrying\n- Consider using a smaller model',
  500: UNAVAILABLE,
  502: UNAVAILABLE,
  503: UNAVAILABLE,
  529: 'API overloaded.\n- Retry with exponential backoff\n- Reduce parallel calls',
};

/**
 * A status without an entry, such as 404, gives undefined, and the message then stands without
 * advice.
 */
function apiErrorHint(status: number, message: string): string | undefined {
  return status === 400
    ? BAD_REQUEST_HINTS.find(([pattern]) => pattern.test(message))?.[1]
    : STATUS_HINTS[status];
}

export function formatApiKeyError(error: unknown): string {
  const message = toErrorMessage(error);
  // A connection error is an APIError too, but it has no status, so it falls through to the
  // network branch.
  if (error instanceof APIError && error.status) {
    const hint = apiErrorHint(error.status, message);
    return `API Error (${error.status}): ${message}${hint ? `\n${hint}` : ''}`;
  }
  if (error instanceof APIConnectionError || /fetch|network/.test(message))
    return `Network error: ${message}\n\nCheck internet connection and try again.`;
  return `Unexpected error: ${message}`;
}
