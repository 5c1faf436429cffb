/*
 * Checks the failure paths of the smoke runs: which credential wins, which answer is refused and
 * what the error says. The agent test talks to a scripted model, and the browser tests start small
 * Node scripts in place of the proxy, so neither needs a real service.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startScriptedModel } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test } from 'vitest';
import { runChromeMcpSmoke } from './chrome-mcp-smoke';
import { resolveSmokeCredential, runPackagedAgentSmoke } from './packaged-agent-smoke';

test('an empty variable hides the ambient key and leaves the choice to the file', () => {
  const apiKeyFile = join(tempDir(), 'key');
  const ambient = { ANTHROPIC_API_KEY: 'ambient' };
  // The empty string comes before the ambient key in the lookup, so it hides 'ambient' without
  // being a key itself.
  const hidden = { ...ambient, OSTRAL_SMOKE_AGENT_API_KEY: '' };
  writeFileSync(apiKeyFile, ' filed\n');
  expect(resolveSmokeCredential({ apiKeyFile }, ambient)).toBe('ambient');
  expect(resolveSmokeCredential({ apiKeyFile }, hidden)).toBe('filed');
  expect(() => resolveSmokeCredential({}, hidden)).toThrow('requires a smoke credential');
  // Only white space is left, which trims to nothing and must be reported as an empty file.
  writeFileSync(apiKeyFile, ' \n');
  expect(() => resolveSmokeCredential({ apiKeyFile }, {})).toThrow('credential file is empty');
});

test('the agent smoke takes nothing but OK for an answer', async () => {
  const model = await startScriptedModel({ apiKey: 'smoke-key' });
  onTestFinished(model.close);
  // One full stop too many, to show that a near miss is refused.
  model.intercept(() => 'OK.');
  const sentinelFile = join(tempDir(), 'sentinel');
  await expect(
    runPackagedAgentSmoke({
      prompt: 'Say OK',
      runtimeConfig: {},
      apiKey: 'smoke-key',
      baseUrl: model.url,
      sentinelFile,
    }),
  ).rejects.toThrow('Packaged agent smoke returned "OK." instead of "OK"');
  // A refused answer must leave no sentinel, or the run would look like a success from outside.
  expect(existsSync(sentinelFile)).toBe(false);
});

/** Gives every request the same answer, after lines that mean nothing. */
const answering = (answer: object) => `
  require('node:readline').createInterface({ input: process.stdin }).on('line', (line) => {
    const answer = { id: JSON.parse(line).id, ...${JSON.stringify(answer)} };
    console.log('starting\\n{"id":99,"error":{}}\\n' + JSON.stringify(answer));
  });`;

// The first script ends without answering, so its exit code and stderr must reach the message. The
// others first print a line that is not JSON and an error for id 99, which no request has used;
// both must be passed over. The error with only a code tests the fallback text.
test.each([
  ['console.error("No browser"); process.exitCode = 3', 'smoke completed (code=3 signal=null)\nNo browser'],
  [answering({ error: { code: -1 } }), 'JSON-RPC error -1'],
  [answering({ result: { isError: true } }), 'returned isError=true'],
  [
    answering({ result: { structuredContent: { pages: [{ id: 1 }] } } }),
    '(structuredContent.pages=[{"id":1}])',
  ],
])('the browser smoke names the failure of proxy %#', async (script, message) => {
  // The running Node executable interprets the script through `-e`, so no proxy has to be
  // installed.
  const serverConfig = { type: 'stdio' as const, command: process.execPath, args: ['-e', script] };
  await expect(runChromeMcpSmoke({ serverConfig })).rejects.toThrow(message);
});
