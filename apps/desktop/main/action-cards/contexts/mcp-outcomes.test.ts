/*
 * Pins how thrown MCP errors are read: whether the answer counts as lost, and which class, code
 * and message come out. The cases use the SDK's own error types, because the classification
 * depends on their status and code.
 */
import { StreamableHTTPError } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { ErrorCode, McpError } from '@modelcontextprotocol/sdk/types.js';
import { expect, test } from 'vitest';
import { classifyThrown, isAnswerLost } from './mcp-outcomes';

// 501 stands beside 500 because it is the exception among the 5xx statuses. `InternalError` is not
// lost, since the server itself replied.
test.each([
  [new StreamableHTTPError(500, 'Failed'), true],
  [new StreamableHTTPError(501, 'Failed'), false],
  [new StreamableHTTPError(429, 'Failed'), false],
  [new McpError(ErrorCode.RequestTimeout, 'Request timed out'), true],
  [new McpError(ErrorCode.InternalError, 'Please log in'), false],
])('after %s, whether the answer is lost: %s', (error, expected) => {
  expect(isAnswerLost(error)).toBe(expected);
});

test("a server's error keeps its words, and counts as a refusal only where nothing has run", () => {
  const classify = (code: ErrorCode) => classifyThrown(new McpError(code, 'Busy'));
  // `toEqual` also checks that no `vendorCode` is set here, unlike in the next case.
  expect(classify(ErrorCode.InternalError)).toEqual({ class: 'vendor_rejected', message: 'Busy' });
  expect(classify(ErrorCode.InvalidParams)).toMatchObject({ message: 'Busy', vendorCode: '-32602' });
});

test.each([
  ['{"ok":false,"error":{"code":"not_found","message":"The app was not found."}}', 'The app was not found.'],
  ['{"jsonrpc":"2.0","error":{"code":-32000,"message":"Bad Request"},"id":null}', 'Bad Request'],
  ['<h1>Not Found</h1>', 'vendor 404'],
])('a request that is turned down with %s is refused, for that reason', (answer, message) => {
  // The words before the answer have to be cut away before it can be parsed.
  const error = new StreamableHTTPError(404, `Error POSTing to endpoint: ${answer}`);
  expect(classifyThrown(error)).toEqual({ class: 'vendor_rejected', vendorCode: '404', message });
});
