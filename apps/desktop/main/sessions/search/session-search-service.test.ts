/*
 * Takes one search service through the life of two sessions, one read from disk and one live,
 * beside a dozen sessions of another workspace. The steps build on each other: each changes a
 * session, reports it with updateForSession and searches again, so their order matters.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { assistantEntry, userEntry } from '@ostral/shared/sessions/entries.fixture';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { expect, test, vi } from 'vitest';
import { setLocalClaudeSdkRuntimeBinding } from '../../session-runtime/local/runtime-binding';
import { SessionRegistry } from '../session-registry';
import { setUpStore, writeEngineTranscript } from '../store/store.fixture';
import { SessionSearchService } from './session-search-service';

test('finds stored and live text in its own workspace, however many hits the others have', async () => {
  // A request to the backend for each stored chat would keep the first search waiting for minutes.
  const fetchIntegrationsCatalog = vi.fn(async () => []);
  const { create, restart, service, workspace } = setUpStore({
    fetchIntegrationsCatalog,
    attachToolDisplayMeta: (entries) => entries,
  });
  const created = await create({ name: 'Trip' });
  const sdkSessionId = writeEngineTranscript(workspace.rootPath, [
    userEntry('u', 'Book the zeppelin'),
    assistantEntry('a', 'It is booked. '.repeat(1000)),
    assistantEntry('t', [{ type: 'tool_use', id: 'call', name: 'Bash', input: {} }]),
  ]);
  setLocalClaudeSdkRuntimeBinding(created, { sdkSessionId, sdkCwd: workspace.rootPath });
  service.persistSidecar(created);
  const stored = await restart(created);
  const live = await create();
  // They match by title, which is indexed with the headers, so they would show up at once if the
  // search were not limited to the ids of its workspace.
  const foreign = Array.from({ length: 12 }, (_, index) => ({
    ...live,
    id: `other-${index}`,
    name: 'Zeppelin',
    workspace: { ...workspace, id: 'other' },
  }));
  const sessions = new SessionRegistry([stored, live, ...foreign].map((session) => [session.id, session]));
  // Every reading of the cards fails, which must not keep the texts from being found.
  const search = new SessionSearchService(service, sessions, async () => {
    throw new Error('The backend cannot be reached');
  });
  const found = async (query: string, goesOn = true) =>
    (await search.search(query, 'w', goesOn)).results.map(({ sessionId }) => sessionId);
  search.indexAllHeaders(sessions.values());

  expect(await found('trip', false)).toEqual([stored.id]);
  // The word stands only in the transcript, and a search that does not go on answers before that
  // has been read.
  expect(await found('zeppelin', false)).toEqual([]);
  expect(await found('zeppelin')).toEqual([stored.id]);
  // The text was read for the index without loading the messages into the session.
  expect(stored.messagesLoaded).toBe(false);
  expect(fetchIntegrationsCatalog).not.toHaveBeenCalled();

  live.entries = [assistantEntry('a', 'The submarine took over from the zeppelin')];
  search.updateForSession(live);
  // No waiting is needed here: the entries are in memory, and the search takes in reported changes
  // before it looks.
  expect(await found('submarine', false)).toEqual([live.id]);

  // Both ways round, so that the order cannot come from the time of the last message: an archived
  // session has place 2, the other 0.
  for (const [archived, other] of [[stored, live] as const, [live, stored] as const]) {
    Object.assign(archived, { isArchived: true });
    Object.assign(other, { isArchived: false });
    expect(await found('zeppelin')).toEqual([other.id, archived.id]);
  }
  writeFileSync(
    join(getSessionPath(workspace.rootPath, live.id), 'fleet.json'),
    '[{"ship":"Graf","due":12500.5}]',
  );
  // The block names only its file. Such a text counts as unread again, so the next search that
  // goes on reads it with its rows, where 12500.5 has become $12,500.50.
  const columns = ['ship', { key: 'due', type: 'currency' }];
  const table = `\`\`\`datatable\n${JSON.stringify({ src: 'fleet.json', columns })}\n\`\`\``;
  live.preview = `The zeppelins:\n\n${table}`;
  live.entries = [assistantEntry('a', live.preview)];
  search.updateForSession(live);
  expect(await found('graf 12,500.50')).toEqual([live.id]);
  expect((await search.search('ship', 'w')).results).toMatchObject([
    { snippet: 'The zeppelins: ship due Graf $12,500.50' },
  ]);

  // Hidden alone takes a session out of the index. With an automation as its trigger, or the
  // heartbeat label, it can be found again, but in place 1, after the live one.
  stored.hidden = true;
  search.updateForSession(stored);
  expect(await found('zeppelin')).toEqual([live.id]);
  stored.triggeredBy = { automationId: 'monthly' };
  live.isArchived = false;
  search.updateForSession(stored);
  expect(await found('zeppelin')).toEqual([live.id, stored.id]);
  Object.assign(stored, { triggeredBy: undefined, label: 'heartbeat' });
  search.updateForSession(stored);
  expect(await found('zeppelin')).toEqual([live.id, stored.id]);
  // Whole in spite of the cards: a failed reading is forgotten, and a search that goes on does not
  // start another.
  expect(await search.search('zeppelin', 'w', true)).toMatchObject({ isWhole: true });
});
