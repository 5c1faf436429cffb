import { lastToolResults, text, toolUse } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test } from 'vitest';
import { startSessionManager } from '../sessions/session-manager.fixture';
import { localSystem } from './chrome-executable';
import { ChromeManager } from './chrome-manager';
import { ChromeMcpBroker } from './chrome-mcp-broker';

/** Stands in for the proxy, which exists only in a build. The call is refused before it gets there. */
const PROXY = `require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
  const { id, method } = JSON.parse(line);
  const result = method === 'initialize'
    ? { protocolVersion: '2024-11-05', capabilities: { tools: {} }, serverInfo: { name: 'proxy', version: '1' } }
    : { tools: [{ name: 'list_pages', inputSchema: { type: 'object' } }] };
  if (id !== undefined) console.log(JSON.stringify({ jsonrpc: '2.0', id, result }));
})`;

test('without Chrome, the agent is told why its browser call was refused', async () => {
  const chromeBroker = new ChromeMcpBroker(
    new ChromeManager({ ...localSystem, canRun: () => false }),
    () => ({
      type: 'stdio',
      command: process.execPath,
      args: ['-e', PROXY],
    }),
  );
  onTestFinished(() => chromeBroker.shutdown());
  const app = await startSessionManager({ chromeBroker });
  app.model.script(toolUse('mcp__chrome-browser__list_pages', {}), text('I have no browser.'));
  await app.turn(await app.create(), 'Look it up');
  expect(app.model.turns.flatMap(lastToolResults).join()).toContain(
    'Chrome browser is not available: Chrome not found. Please install Google Chrome to use the browser.',
  );
});
