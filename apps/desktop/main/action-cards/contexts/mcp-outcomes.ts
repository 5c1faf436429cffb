import { type CallToolResult, ErrorCode, McpError } from '@modelcontextprotocol/sdk/types.js';
import { err, ok, type Result } from '@ostral/action-cards-core/result';
import type { McpDispatchError } from '@ostral/action-cards-core/send-error';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import { extractErrorCode, extractHttpStatus } from '@ostral/shared/mcp/error-chain';

const TIMEOUT_CODES = ['ETIMEDOUT', 'UND_ERR_CONNECT_TIMEOUT'];
const UNREACHED_CODES = ['ECONNREFUSED', 'EAI_AGAIN', 'ENOTFOUND'];
const NOT_IMPLEMENTED = 501;
/** How a tool words it when its vendor broke off, was late or failed, and may have acted all the same. */
const LOST_ANSWER = new RegExp(
  [
    'timed?[ -]?out',
    'deadline exceeded',
    'ECONNRESET|EPIPE|socket hang up|fetch failed|premature close|server disconnected|(?:^|: )terminated$',
    '(?:connection|side|end|operation|request) (?:was )?(?:reset|aborted|closed)|aborted a request',
    '\\b(?:status(?:[ _]?code)?|HTTP|error|code)\\W{1,3}50[0234]\\b',
    '\\b(?:internal|fatal|unexpected)_error\\b',
    // It could not read the answer to what it had sent.
    'invalid (?:json|literal|time value|(?:\\w+ )?response)|output validation|validation errors? for \\w*(?:output|response|result)',
    'internal server error|bad gateway|service[ _](?:temporarily )?unavailable',
  ].join('|'),
  'i',
);
const REFUSAL_CODES: number[] = [
  ErrorCode.ParseError,
  ErrorCode.InvalidRequest,
  ErrorCode.MethodNotFound,
  ErrorCode.InvalidParams,
];

export function classifyResult(result: CallToolResult): Result<unknown, McpDispatchError> {
  const text = result.content.find((item) => item.type === 'text')?.text ?? '';
  if (result.isError && LOST_ANSWER.test(text)) return err({ class: 'timeout' });
  if (result.isError) return err({ class: 'vendor_rejected', message: text || 'vendor returned isError' });
  if (!text) return ok(result);
  const parsed = tryParseJson(text);
  return ok(parsed === undefined || typeof parsed === 'string' ? { raw: text } : parsed);
}

/** Any other error is what servers answer when a tool throws, and so also when its vendor is late. */
function isRefusal(error: unknown): error is McpError {
  return error instanceof McpError && REFUSAL_CODES.includes(error.code);
}

/** Whether a call that failed this way may still have been carried out: it left, and no refusal came back. */
export function mayHaveRun(error: unknown): boolean {
  const status = extractHttpStatus(error);
  if (status !== undefined) return status >= 500 && status !== NOT_IMPLEMENTED;
  return !isRefusal(error) && !UNREACHED_CODES.includes(extractErrorCode(error) ?? '');
}

export function classifyThrown(error: unknown): McpDispatchError {
  const status = extractHttpStatus(error) ?? 0;
  if (status === 401 || status === 403) return { class: 'auth_revoked' };
  if (status === 429) return { class: 'rate_limited' };
  if (status >= 500)
    return { class: 'vendor_rejected', vendorCode: String(status), message: `vendor ${status}` };
  if (isRefusal(error))
    return { class: 'vendor_rejected', vendorCode: String(error.code), message: error.message };
  const code = extractErrorCode(error);
  if (code && TIMEOUT_CODES.includes(code)) return { class: 'timeout' };
  return { class: 'transport_error', cause: code ?? toErrorMessage(error) };
}
