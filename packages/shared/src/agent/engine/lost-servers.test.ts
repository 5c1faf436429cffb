/*
 * Runs the real Claude runtime with a scripted model against a loopback notes server, and checks
 * when the agent asks for server status or reconnects. The server reads one shared variable at
 * each request, so the test breaks or restores it between turns without a restart. The turns share
 * one agent and their order matters, since each starts from the state the last one left.
 */
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { serveMcp } from '@ostral/testkit/mcp-servers/http-server';
import { createNotesServer } from '@ostral/testkit/mcp-servers/notes-server';
import { toolUse } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ofType, startAgent } from '../agent.fixture';
import { createRealClaudeRuntime } from '../claude-runtime';

type Condition = 'well' | 'answering junk' | 'stalled';

test('a server works at the first send after its outage, and only such a send asks after it', async () => {
  let condition: Condition = 'answering junk';
  // A stalled request matches neither branch, so it stays open without an answer.
  const server = await startLoopbackServer((request, response) => {
    if (condition === 'well') void serveMcp(createNotesServer(), request, response);
    if (condition === 'answering junk')
      response.writeHead(200, { 'content-type': 'application/json' }).end('<');
  });
  onTestFinished(server.close);
  const [askStatus, reconnect] = [vi.fn(), vi.fn()];
  const { agent, model, turn } = await startAgent({
    runtime: {
      startQuery(input) {
        const query = createRealClaudeRuntime().startQuery(input);
        // The spies still call through to the real query, and bind anew to each query started,
        // while their counts run on across all of them.
        return Object.assign(query, {
          mcpServerStatus: askStatus.mockImplementation(query.mcpServerStatus.bind(query)),
          reconnectMcpServer: reconnect.mockImplementation(query.reconnectMcpServer.bind(query)),
        });
      },
    },
  });
  agent.setSourceServers({ notes: { type: 'http', url: server.url } });

  async function callWorks(when: Condition): Promise<boolean> {
    condition = when;
    model.script(toolUse('mcp__notes__list_notes', {}));
    // No tool result at all also counts as a failed call.
    return ofType(await turn('List my notes'), 'tool_result').some(({ result }) =>
      result.includes('Buy milk'),
    );
  }

  // Down as the engine starts, in turns that do not call it. To reconnect it while silent would hold a turn back.
  await turn('Hello');
  condition = 'stalled';
  await turn('Hello again');
  expect(reconnect).not.toHaveBeenCalled();
  expect(await callWorks('well')).toBe(true);

  expect(await callWorks('answering junk')).toBe(false);
  expect(await callWorks('well')).toBe(true);

  // Clears the recorded calls of the recoveries above but keeps the implementation.
  askStatus.mockClear();
  expect(await callWorks('well')).toBe(true);
  expect(askStatus).not.toHaveBeenCalled();
});
