/*
 * Sends session commands through the resource handlers and compares the answer, the session in
 * memory, the patches for the pages and the sidecar on disk. Several tests steer the order of
 * events on purpose: they flush first, block a write, or change a session in the middle of a turn.
 * Where a change and a write could cross, the check is that neither is lost or wrongly reported as
 * done.
 */
import { mkdirSync } from 'node:fs';
import { getSessionPath, ostralSidecarPath } from '@ostral/shared/sessions/session-paths';
import { readSidecarInFolder } from '@ostral/shared/sessions/sidecar';
import { dataOf } from '@ostral/testkit/response-data';
import { stall } from '@ostral/testkit/scripted-model';
import { expect, test } from 'vitest';
import { applySidecarEdit } from '../config-watcher/sidecar-edits';
import { eventually } from '../session-manager.fixture';
import { dropAgent } from '../turn/drop-agent';
import { startSessionHandlers } from './session-rpc.fixture';

test('a command that cannot be carried out fails with a sentence', async () => {
  const { command } = await (await startSessionHandlers()).open();
  // Pairs of a command and the exact sentence that its answer must carry.
  const refusals = [
    [
      { type: 'setEffort', effort: 'ultra' },
      'Invalid effort level: ultra. Valid values: low, medium, high, xhigh, max',
    ],
    [
      { type: 'setContextWindowBeforeCompaction', value: 300_000 },
      'Invalid context window before compaction: 300000',
    ],
    [{ type: 'setConnection', connectionSlug: 'gone' }, 'LLM connection "gone" not found'],
    [{ type: 'explode' }, 'Unknown session command: {"type":"explode"}'],
  ];
  // The commands run one after another on the same session, so a refusal must not keep the next
  // one from being answered.
  for (const [refused, message] of refusals)
    expect(await command(refused)).toMatchObject({ error: { category: 'internal', message } });
});

test('flags and the archive apply to all runs of an automation, and archiving stops a running one', async () => {
  const { open, model, manager } = await startSessionHandlers();
  const triggeredBy = { automationId: 'daily' };
  // The first two share an automation and must change together; the third has none and must stay
  // as it is.
  const [first, second, other] = [await open({ triggeredBy }), await open({ triggeredBy }), await open()];
  model.script(stall());
  await manager.sendMessage(second.sessionId, 'Go', undefined, undefined, { unattended: true });
  // Waits until the model has been asked, so that the second run is really under way when the
  // first is archived.
  await eventually(() => expect(model.turns).toHaveLength(1));

  await first.command({ type: 'flag' });
  await first.command({ type: 'archive' });
  // The time is taken from the first session, so the second must carry the very same one.
  const archived = { isFlagged: true, isArchived: true, archivedAt: first.session.archivedAt };
  expect(second.session).toMatchObject({ ...archived, sessionState: 'idle' });
  // The last state patch must say idle too, or the pages would go on showing the run as active.
  expect(second.patches().findLast(({ kind }) => kind === 'session_state')).toMatchObject({ state: 'idle' });
  expect(
    readSidecarInFolder(getSessionPath(second.session.workspace.rootPath, second.sessionId)),
  ).toMatchObject(archived);
  expect(other.session.isFlagged || other.session.isArchived).toBeFalsy();
});

test('a change that cannot be written is not answered as saved', async () => {
  const { open, context } = await startSessionHandlers();
  const { command, session, sessionId } = await open();
  // Writes what creation left pending before the path is blocked, so the failures below come from
  // the changes themselves.
  await context.flushSession(sessionId);
  // A directory in the place of the sidecar's temporary file makes writing that file fail.
  mkdirSync(`${ostralSidecarPath(session.workspace.rootPath, sessionId)}.tmp`);
  for (const change of [
    { type: 'rename', name: 'New' },
    { type: 'archive' },
    { type: 'flag' },
    { type: 'setProject', projectId: 'p' },
    { type: 'setEffort', effort: 'low' },
  ])
    expect(await command(change)).toMatchObject({ ok: false });
});

test('a rename that is not written yet survives both the watcher and a patch; an outside edit is taken over', async () => {
  const { open, context, rpc } = await startSessionHandlers();
  const { command, session, sessionId } = await open({ name: 'Old' });
  await context.flushSession(sessionId);
  // Reads the file at each call, so each use sees what is stored at that moment.
  const onDisk = () => readSidecarInFolder(getSessionPath(session.workspace.rootPath, sessionId))!;

  await command({ type: 'rename', name: 'New' });
  // Plays the watcher reporting the file right after the rename, when it may still hold 'Old'. The
  // new name in memory must not be overwritten by it.
  applySidecarEdit(context, sessionId, onDisk());
  await command({ type: 'setContextWindowBeforeCompaction', value: 1_000_000 });
  dataOf(await rpc['session.setModel']({ sessionId, workspaceId: 'w', model: 'claude-haiku-4-5-20251001' }));
  // The change of model also brings the context window down from 1,000,000 to 200,000. The title
  // is there as well, so neither patch has written an older name back.
  expect(onDisk()).toMatchObject({
    customTitle: 'New',
    model: 'claude-haiku-4-5-20251001',
    contextWindowBeforeCompaction: 200_000,
  });

  // Writes to the store without touching the session in memory, as an edit from outside would.
  // Here the file is the newer side, so its values must win.
  await context.store.persistSessionMetadataPatch({
    workspaceRootPath: session.workspace.rootPath,
    sessionId,
    updates: { name: 'Edited', isFlagged: true },
  });
  applySidecarEdit(context, sessionId, onDisk());
  expect(session).toMatchObject({ name: 'Edited', isFlagged: true });
});

test('the model names a chat unless the user has, and renames it on request even without a live agent', async () => {
  const { open, model } = await startSessionHandlers();
  const [untouched, renamed] = [await open(), await open()];
  // The script runs while the model is answering, so the user's rename lands in the middle of the
  // first turn, before a title could be set from it.
  model.script(async () => {
    await renamed.command({ type: 'rename', name: 'Mine' });
    return 'An answer';
  });
  await renamed.send('Plan my week');
  await eventually(() =>
    expect(renamed.session).toMatchObject({ description: 'An answer', sessionState: 'idle' }),
  );
  await untouched.send('Plan my day');
  // 'Scripted reply' is what the model says when nothing is scripted, so this name comes from the
  // model.
  await eventually(() => expect(untouched.session.name).toBe('Scripted reply'));
  expect(renamed.session.name).toBe('Mine');

  // With the agent gone the title has to be made without it. An explicit request may replace even
  // the name that the user chose.
  dropAgent(renamed.session);
  expect(dataOf(await renamed.command({ type: 'refreshTitle' }))).toEqual({
    success: true,
    title: 'Scripted reply',
  });
});

test('a started chat changes its connection only when that has been deleted', async () => {
  const { open, rpc } = await startSessionHandlers();
  const { command, send, session, sessionId } = await open();
  // The first message binds the chat to its connection; the refusals below depend on that.
  await send('Hello');
  await eventually(() => expect(session).toMatchObject({ connectionBinding: { kind: 'bound' } }));
  const setConnection = (connectionSlug: string) => command({ type: 'setConnection', connectionSlug });
  const setModel = (connection: string) =>
    rpc['session.setModel']({ sessionId, workspaceId: 'w', model: 'other', connection });
  const message = expect.stringMatching(/session has started|Start a new chat/);
  expect([await setConnection('any'), await setModel('any')]).toMatchObject([
    { error: { message } },
    { error: { message } },
  ]);
  // The refused call also carried a model, which must not be applied on its own.
  expect(session.model).not.toBe('other');

  // Points the chat at a slug that no connection has, as if its connection had been deleted.
  session.connectionBinding = { kind: 'bound', slug: 'deleted' };
  dataOf(await setConnection('ostral'));
  dataOf(await setModel('ostral'));
  // The new connection is stored as preferred, not as bound.
  expect(session).toMatchObject({
    model: 'other',
    connectionBinding: { kind: 'preferred', slug: 'ostral' },
  });
});
