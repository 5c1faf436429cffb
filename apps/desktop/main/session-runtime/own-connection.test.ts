/*
 * Runs a whole chat on the user's own API key against a scripted model, with the backend stopped
 * before the first turn. It shows that the user's own servers and the chat's title do not depend
 * on the backend, while the failed catalog load is only noted on the session.
 */
import { useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { startHttpMcpServer } from '@ostral/testkit/mcp-servers/http-server';
import { stdioNotesServer } from '@ostral/testkit/mcp-servers/notes-server';
import { lastToolResults, startScriptedModel, toolUse } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test, vi } from 'vitest';
import { buildManagedMcpServers, isRetryableManagedCatalogError } from '../integrations/managed-sources';
import { setupConnection } from '../llm/setup-connection';
import { createLocalMcp } from '../local-mcp/local-mcp';
import { putGlobalServers } from '../local-mcp/local-mcp.fixture';
import { eventually, startSessionManager } from '../sessions/session-manager.fixture';

useFreshConfigFolder();

test("with the backend down, a chat on the user's own key calls their servers and gets a title", async () => {
  const model = await startScriptedModel({ apiKey: 'own-key' });
  const wiki = await startHttpMcpServer({ token: 'wiki-token' });
  onTestFinished(async () => void (await Promise.all([model.close(), wiki.close()])));
  const app = await startSessionManager({
    localMcp: createLocalMcp(),
    managedCatalog: {
      buildManagedMcpServers,
      isRetryableManagedCatalogError,
      fetchIntegrationsCatalog: vi.fn(),
    },
  });
  // One server of each kind: notes works but has its edit tools disabled, wiki works without
  // limits, and broken cannot start.
  putGlobalServers({
    notes: { ...stdioNotesServer(), ostral: { disableEditTools: true } },
    wiki: { type: 'http', url: wiki.mcpUrl, headers: { Authorization: 'Bearer wiki-token' } },
    broken: { command: 'no-such-command' },
  });
  const setup = await setupConnection(
    { slug: 'anthropic-api', baseUrl: model.url, credential: 'own-key' },
    { sessionManager: app.manager, proxyUrl: app.backend.url, broadcastInvalidation() {} },
  );
  expect(setup).toEqual({ success: true });
  const session = await app.create();
  // Stopped only now, because the connection's setup and the session's creation come first with
  // the backend still up.
  await app.backend.stop();

  model.script([
    toolUse('mcp__notes__list_notes', {}),
    toolUse('mcp__notes__delete_note', {}),
    toolUse('mcp__wiki__delete_note', {}),
  ]);
  await app.turn(session, 'Tidy up');

  // Sorted, so that the order in which the three results arrive does not matter. Both servers have
  // a delete_note, but only the one of notes is withheld.
  expect(lastToolResults(model.turns.at(-1)!).sort()).toEqual([
    expect.stringContaining('No such tool available: mcp__notes__delete_note'),
    expect.stringContaining('Buy milk'),
    expect.stringContaining('Deleted'),
  ]);
  // The empty object matches any entry, so this checks just that broken was skipped.
  expect(session.lastAdditionalServers).toMatchObject({
    skippedUserServerEntries: { broken: {} },
    managedCatalogStatus: 'load_failed',
  });
  await eventually(() => expect(session.name).toBe('Scripted reply'));
});
