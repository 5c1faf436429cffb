/*
 * Tests which tools the model is offered and what happens when it calls one that has since become
 * unavailable. Both tests script the model's tool calls, run turns through a real session manager,
 * and read the tool list from the last request that the model received. The first covers parameter
 * names that the provider refuses, the second local apps that are connected and disconnected
 * between and during turns.
 */
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { startHttpMcpServer } from '@ostral/testkit/mcp-servers/http-server';
import { lastToolResults, toolUse } from '@ostral/testkit/scripted-model';
import { expect, test } from 'vitest';
import { z } from 'zod';
import { createLocalMcp } from '../local-mcp/local-mcp';
import { putGlobalServers, untilTestEnds } from '../local-mcp/local-mcp.fixture';
import { connectedApps, eventually, startSessionManager } from '../sessions/session-manager.fixture';

useFreshConfigFolder();

function createApi(): McpServer {
  const api = new McpServer({ name: 'api', version: '1.0.0' });
  // The refusal comes as a tool's result, not as a failed connection, so the server still starts
  // and lists its tools. The status "needs_auth" at the end of the first test stems from this
  // text.
  const answer = () => ({ isError: true, content: [{ type: 'text' as const, text: '401 Unauthorized' }] });
  api.registerTool('list', { inputSchema: { page: z.string() } }, answer);
  api.registerTool('query', { inputSchema: { $filter: z.string() } }, answer);
  // The refused name is nested here, while in "query" it is at the top level. Both tools are
  // expected in refusedTools.
  api.registerTool('import', { inputSchema: { row: z.object({ '@type': z.string() }) } }, answer);
  return api;
}

test("a tool whose parameters' names the provider refuses never reaches it, and the settings say what is wrong", async () => {
  const { mcpUrl: url } = await untilTestEnds(startHttpMcpServer({ createServer: createApi }));
  const server = { type: 'http', url } as const;
  const localMcp = createLocalMcp();
  const app = await startSessionManager({
    localMcp,
    managedCatalog: connectedApps({ servers: { crm: server } }),
  });
  putGlobalServers({ 'api.example': server });

  const tools = ['api_example__list', 'api_example__query', 'api_example__import', 'crm__list', 'crm__query'];
  // Asks for each tool by its name, as in "select:mcp__api_example__list,mcp__api_example__query"
  // and so on. A tool that is missing afterwards was therefore withheld, not merely left
  // unrequested.
  const query = `select:${tools.map((name) => `mcp__${name}`).join()}`;
  app.model.script(toolUse('ToolSearch', { query, max_results: 9 }));
  const session = await app.create();
  await app.turn(session, 'What is new?');

  const offered = app.model.turns.at(-1)?.body.tools?.flatMap((tool) => ('name' in tool ? tool.name : []));
  expect(offered?.filter((name) => /__(api_example|crm)__/.test(name))).toEqual([
    'mcp__api_example__list',
    'mcp__crm__list',
  ]);

  app.model.script(toolUse('mcp__api_example__list', { page: '1' }));
  await app.turn(session, 'List them');
  const { servers } = localMcp.inspectLocalMcpConfigForWorkspace(app.workspace.id);
  // The status is recorded apart from the turn, so it may not be there yet when the turn ends.
  await eventually(async () =>
    expect(
      await localMcp.statusService.getStatusProjection({ workspaceId: app.workspace.id, servers }),
    ).toMatchObject([{ status: 'needs_auth', refusedTools: ['query', 'import'] }]),
  );
});

test("a local app's tools are there while it is connected, also for an agent at work", async () => {
  // The catalog is handed this very object, so setConnected changes its list in place and then has
  // the manager sync.
  const apps: { localApps: string[] } = { localApps: [] };
  const app = await startSessionManager({ managedCatalog: connectedApps(apps) });
  async function setConnected(...localApps: string[]) {
    apps.localApps = localApps;
    await app.manager.syncManagedIntegrationMutation(app.workspace.id, 'imessage');
  }
  // A set, because an app can have several tools. The lookbehind keeps just the app's part of a
  // name such as "mcp__session__imessage_search_messages".
  const offered = () =>
    new Set(
      JSON.stringify(app.model.turns.at(-1)?.body.tools).match(/(?<=mcp__session__)(imessage|apple_notes)/g),
    );
  const search = toolUse('mcp__session__imessage_search_messages', { query: 'code' });
  const session = await app.create();

  await app.turn(session, 'Hello');
  expect(offered()).toEqual(new Set());

  await setConnected('imessage');
  // The same call is made twice in one turn. Between the two, iMessage gives way to Apple Notes
  // while the engine still offers what the turn began with, so only the second call is refused.
  app.model.script(search, async () => {
    await setConnected('apple-notes');
    return search;
  });
  await app.turn(session, 'What was the code?');
  const answers = app.model.turns.flatMap(lastToolResults);
  expect(answers).toEqual([
    expect.not.stringContaining('not connected'),
    expect.stringContaining('iMessage is not connected now'),
  ]);

  await app.turn(session, 'And now?');
  expect(offered()).toEqual(new Set(['apple_notes']));

  // Apple Notes is still connected, yet this unattended turn, limited to another source, is
  // offered no local app.
  await app.turn(await app.create({ sourceOverrides: ['gmail'] }), 'Sort my mail', { unattended: true });
  expect(offered()).toEqual(new Set());
});
