import { StreamableHTTPError } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { ErrorCode, McpError } from '@modelcontextprotocol/sdk/types.js';
import { expect, test } from 'vitest';
import { classifyThrown, mayHaveRun } from './mcp-outcomes';

test.each([
  [500, true],
  [503, true],
  [501, false],
  [429, false],
  [403, false],
])('a call that ended with HTTP %i may have run: %s', (status, expected) => {
  expect(mayHaveRun(new StreamableHTTPError(status, 'Failed'))).toBe(expected);
});

test('a call that its server broke off may have run, and one that it refused has not', () => {
  const mayHaveRunAfter = (code: ErrorCode) => mayHaveRun(new McpError(code, 'Failed'));
  expect(mayHaveRunAfter(ErrorCode.InternalError)).toBe(true);
  expect(mayHaveRunAfter(ErrorCode.InvalidParams)).toBe(false);
  expect(classifyThrown(new McpError(ErrorCode.InvalidParams, 'No such tool'))).toMatchObject({
    class: 'vendor_rejected',
  });
});
