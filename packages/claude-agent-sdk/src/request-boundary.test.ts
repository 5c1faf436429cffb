/*
 * Exercises the sanitizer directly and then the wrappers for tools, servers, sessions and queries,
 * with halves of a split emoji as malformed input. Content is expected to come back with U+FFFD in
 * place of a lone half, while a malformed name, key or tag has to raise an error.
 */
import { expect, test } from 'vitest';
import { z } from 'zod';
import {
  AnthropicPayloadSerializationError,
  sanitizeAnthropicJsonPayload,
  sanitizeAnthropicPayload,
} from './payload-sanitizer';
import { query } from './query';
import { tagSession } from './sessions';
import { createSdkMcpServer, tool } from './tools';

const HIGH = '\ud83d';
const LOW = '\ude00';
const answer = async () => ({ content: [{ type: 'text' as const, text: `cut${HIGH}` }] });

test('repairs lone halves, says where they were, and copies nothing clean', () => {
  const clean = { emoji: HIGH + LOW, when: new Date(0) };
  // The text reads low, high, high, low: the first two units have no partner, and the last two
  // form a valid pair that has to survive.
  const { value, stats } = sanitizeAnthropicPayload({ list: ['ok', LOW + HIGH + HIGH + LOW], clean });
  expect(value.list).toEqual(['ok', `\ufffd\ufffd${HIGH}${LOW}`]);
  expect(value.clean).toBe(clean);
  expect(stats.codeUnits).toEqual([
    { path: '$.{0}[1]', index: 0, codeUnitHex: 'U+DE00', kind: 'lone_low_surrogate' },
    { path: '$.{0}[1]', index: 1, codeUnitHex: 'U+D83D', kind: 'lone_high_surrogate' },
  ]);
  // Forty bad strings against the default cap of 32 leave 8 unlisted, in both lists.
  expect(sanitizeAnthropicPayload(Array(40).fill(HIGH)).stats).toMatchObject({
    repairedStringCount: 40,
    truncatedPathCount: 8,
    truncatedCodeUnitCount: 8,
  });
});

test('a JSON body is refused for a malformed key or a value without JSON form', () => {
  // JSON escapes a lone half and the parser restores it, so the bad key survives the copy. It is
  // the second entry, hence `{1}`.
  expect(() => sanitizeAnthropicJsonPayload({ a: 1, [HIGH]: 2 })).toThrow(
    'object-key identifier position at $.{1}<key>',
  );
  // `JSON.stringify` throws on a bigint but returns undefined for undefined, where the parser is
  // what fails.
  for (const value of [1n, undefined])
    expect(() => sanitizeAnthropicJsonPayload(value)).toThrow(AnthropicPayloadSerializationError);
});

test("a tool's descriptions and results are repaired", async () => {
  const definition = tool('read', `a${HIGH}`, { path: z.string().describe(`b${HIGH}`) }, answer);
  expect([definition.description, definition.inputSchema.path.description]).toEqual(['a\ufffd', 'b\ufffd']);
  expect(await definition.handler({ path: '' }, undefined)).toEqual({
    content: [{ type: 'text', text: 'cut\ufffd' }],
  });
});

// These calls must throw synchronously, not reject. In the last row the server's own key is fine,
// but the malformed key inside `env` cannot be repaired, so the whole server is refused.
test.each([
  ['tool.name', () => tool(HIGH, '', {}, answer)],
  ['createSdkMcpServer.name', () => createSdkMcpServer({ name: LOW })],
  ['tagSession.tag', () => tagSession('id', HIGH)],
  ['mcpServers.{0}.key', () => query({ prompt: '', options: { mcpServers: { [LOW]: { command: 'run' } } } })],
  [
    'mcpServers.web',
    () => query({ prompt: '', options: { mcpServers: { web: { command: 'run', env: { [LOW]: '' } } } } }),
  ],
])('a malformed identifier at %s is refused before the SDK sees it', (place, call) => {
  expect(call).toThrow(`claude-agent-sdk.${place} contains malformed UTF-16 in an identifier position`);
});
