import { StreamableHTTPError } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { expect, test } from 'vitest';
import { mayHaveRun } from './mcp-outcomes';

test.each([
  [500, true],
  [503, true],
  [501, false],
  [429, false],
  [403, false],
])('a call that ended with HTTP %i may have run: %s', (status, expected) => {
  expect(mayHaveRun(new StreamableHTTPError(status, 'Failed'))).toBe(expected);
});
