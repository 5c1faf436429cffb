/*
 * Translates the outcome of an MCP tool call into the dispatcher's result type. `classifyResult`
 * takes answers and `classifyThrown` takes exceptions, while `isAnswerLost` tells whether a failed
 * call may have run all the same. An exception is judged by its HTTP status first, then as an
 * error the server sent, and last by its network code.
 */
import { type CallToolResult, ErrorCode, McpError } from '@modelcontextprotocol/sdk/types.js';
import { err, ok, type Result } from '@ostral/action-cards-core/result';
import type { McpDispatchError } from '@ostral/action-cards-core/send-error';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { fieldsOf, firstNonBlankString } from '@ostral/core/json/loose-values';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import { extractErrorCode, extractHttpStatus } from '@ostral/shared/mcp/error-chain';

const TIMEOUT_CODES = ['ETIMEDOUT', 'UND_ERR_CONNECT_TIMEOUT'];
/**
 * With these no connection came about, so the server cannot have seen the request.
 */
const UNREACHED_CODES = ['ECONNREFUSED', 'EAI_AGAIN', 'ENOTFOUND'];
const TOO_LARGE = 413;
const NOT_IMPLEMENTED = 501;
const LOST_CODES: number[] = [ErrorCode.RequestTimeout, ErrorCode.ConnectionClosed];
/** With these a server turns a call down before it runs. */
const REFUSAL_CODES: number[] = [
  ErrorCode.ParseError,
  ErrorCode.InvalidRequest,
  ErrorCode.MethodNotFound,
  ErrorCode.InvalidParams,
];

export function classifyResult(result: CallToolResult): Result<unknown, McpDispatchError> {
  const text = result.content.find((item) => item.type === 'text')?.text ?? '';
  if (result.isError) return err({ class: 'vendor_rejected', message: text || 'vendor returned isError' });
  // Without text the whole result is handed on, so that its other content is not lost.
  if (!text) return ok(result);
  const parsed = tryParseJson(text);
  // Text that is no JSON, or is just a JSON string, is wrapped so that callers find a field to
  // read: `done` becomes `{ raw: 'done' }`, while `{"id":"7"}` becomes `{ id: '7' }`.
  return ok(parsed === undefined || typeof parsed === 'string' ? { raw: text } : parsed);
}

/** Otherwise the client has given up, or lost the connection. */
function isAnswer(error: unknown): error is McpError {
  return error instanceof McpError && !LOST_CODES.includes(error.code);
}

/** Whether nobody can say what became of a call that was sent and failed this way. */
export function isAnswerLost(error: unknown): boolean {
  const status = extractHttpStatus(error);
  // A server may have acted before it answered with a 5xx, whereas a 4xx or 501 turns the request
  // down. So 502 gives true, and 404 gives false.
  if (status !== undefined) return status >= 500 && status !== NOT_IMPLEMENTED;
  // An error that nobody recognises counts as lost, the cautious reading for a call that may have
  // had an effect.
  return !isAnswer(error) && !UNREACHED_CODES.includes(extractErrorCode(error) ?? '');
}

/** Servers count in bytes of the request, which tells nobody what to do. */
function reasonOf(error: unknown, status: number): string {
  if (status === TOO_LARGE) return 'Too large for this app. Send fewer or smaller files.';
  // The library puts its own words before the answer.
  const answer = fieldsOf(tryParseJson(toErrorMessage(error).replace(/^[^{]*/, '')));
  return firstNonBlankString(fieldsOf(answer.error).message) ?? `vendor ${status}`;
}

export function classifyThrown(error: unknown): McpDispatchError {
  // Zero stands for no HTTP status and passes all the checks below.
  const status = extractHttpStatus(error) ?? 0;
  if (status === 401 || status === 403) return { class: 'auth_revoked' };
  if (status === 429) return { class: 'rate_limited' };
  if (status >= 400)
    return { class: 'vendor_rejected', vendorCode: String(status), message: reasonOf(error, status) };
  if (isAnswer(error)) {
    // The code is added just where the call was turned down before it ran. Without it, the error
    // leaves open whether something happened.
    const isRefused = REFUSAL_CODES.includes(error.code);
    return {
      class: 'vendor_rejected',
      message: error.message.replace(/^MCP error -?\d+: /, ''),
      ...(isRefused && { vendorCode: String(error.code) }),
    };
  }
  const code = extractErrorCode(error);
  if (code && TIMEOUT_CODES.includes(code)) return { class: 'timeout' };
  return { class: 'transport_error', cause: code ?? toErrorMessage(error) };
}
