/*
 * Runs callAnthropicStructuredTool against a loopback server that replies as if the model had run
 * out of tokens.
 */
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { writeJson } from '@ostral/testkit/scripted-model/write-reply';
import { expect, onTestFinished, test } from 'vitest';
import { callAnthropicStructuredTool } from './structured-tool-call';

test('a call that was cut off does not pass for a whole one', async () => {
  // The block is well formed and names the right tool, so only the stop reason can cause the
  // rejection; otherwise the input would be returned as complete.
  const content = [{ type: 'tool_use', id: 'a', name: 'list', input: { items: [1] } }];
  const server = await startLoopbackServer((_, response) =>
    writeJson(response, { content, stop_reason: 'max_tokens' }),
  );
  onTestFinished(server.close);
  const answer = callAnthropicStructuredTool({
    baseUrl: server.url,
    auth: { kind: 'apiKey', value: 'key', useOauthBetas: false },
    model: 'claude-haiku-4-5-20251001',
    maxTokens: 10,
    tool: { name: 'list', input_schema: { type: 'object' } },
    messages: [{ role: 'user', content: 'List' }],
  });
  await expect(answer).rejects.toThrow('cut off');
});
