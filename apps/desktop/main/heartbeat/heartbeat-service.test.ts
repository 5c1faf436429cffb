import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createSdkMcpServer } from '@ostral/claude-agent-sdk/tools';
import type { HeartbeatChoices } from '@ostral/core/heartbeat/heartbeat-settings';
import { HEARTBEAT_SCHEDULE_PRESETS } from '@ostral/core/heartbeat/schedule-presets';
import { getHeartbeatMemoryPath, getMemoryDir } from '@ostral/shared/config/config-dir';
import { loadStoredConfig, withConfig } from '@ostral/shared/config/config-file';
import { setSessionDraft } from '@ostral/shared/config/drafts';
import { loadWorkspaceConfig, saveWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import { fileClockPasses } from '@ostral/testkit/file-clock';
import { apiError, inRaw, stall, text, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import { archiveSession } from '../sessions/metadata/flag-and-archive';
import { eventually, startSessionManager, transcriptOf } from '../sessions/session-manager.fixture';
import { buildSlackWorkspacesBlock, formatHeartbeatCatalogItem } from './context/connected-apps';
import { HeartbeatService } from './heartbeat-service';
import { createHeartbeatSettingsResource } from './heartbeat-settings-resource';
import { loadHeartbeatSchedulerState } from './schedule/scheduler-state';
import { migrateHeartbeatSettingsToBackendIfNeeded } from './settings/legacy-migration';

const PAGE = { __windowWebContentsId: 1 };

const server = vi.hoisted(() => ({ silentFolder: '' }));

vi.mock('node:fs/promises', async (importOriginal) => {
  const fs = await importOriginal<typeof import('node:fs/promises')>();
  const stat = async (...[path, options]: Parameters<typeof fs.stat>) => {
    if (path === server.silentFolder) throw new Error('Host is down');
    return fs.stat(path, options);
  };
  return { ...fs, stat };
});

async function startHeartbeat() {
  /** The sessions with an open action card. */
  const drafters: string[] = [];
  const app = await startSessionManager({
    actionCardService: {
      tellOfSends: async () => {},
      deleteOfSession: async () => {},
      listUserChanges: () => [],
      listDrafters: async () => drafters,
      listCards: async () => [],
      resolveAwaitingAuth: async () => {},
      createMcpServer: () => createSdkMcpServer({ name: 'action-cards' }),
    },
  });
  const running: string[][] = [];
  const backendFetch: typeof app.backendFetch = (...request) => app.backendFetch(...request);
  const deps = { backendFetch, broadcastInvalidation: vi.fn() };
  const createService = () =>
    new HeartbeatService({
      ...deps,
      sessionManager: app.manager,
      sessionJanitor: { registerRuleProvider: () => () => {}, kick: async () => {} },
      broadcastHeartbeatState: (state) => running.push(state.runningWorkspaceIds),
    });
  const service = createService();
  const resource = createHeartbeatSettingsResource({ ...deps, heartbeatService: service });
  async function read() {
    const reply = await resource.get(PAGE);
    if (!reply.ok) throw new Error(reply.error.message);
    return reply.data;
  }
  const write = async (change: Partial<HeartbeatChoices>) =>
    resource.update({ ...(await read()), ...change, ...PAGE });
  return {
    ...{ app, service, createService, resource, read, write, running, drafters },
    /** Turns the workspace on, and waits for the run that this starts. */
    async enable() {
      await write({ workspaceIds: [app.workspace.id] });
      await service.requestImmediateHeartbeatRun([]);
    },
    sessions: () => app.manager.getSessions().filter(({ label }) => label === 'heartbeat'),
    completedAt: () => loadHeartbeatSchedulerState().get(app.workspace.id)?.lastCompletedRunAt,
  };
}

test('turning a workspace on runs it with a digest of its chats, and a reset keeps only the companion', async () => {
  const { app, enable, running, sessions, completedAt, write, read, service, drafters } =
    await startHeartbeat();
  const memory = getHeartbeatMemoryPath(app.workspace.id);
  app.model.script(text('The venue is free. '.repeat(300)));
  const offsite = await app.create({ name: 'Offsite' });
  await app.turn(offsite, 'Plan the offsite');
  await app.turn(offsite, 'I have booked it, see {memoryPath}');
  await app.manager.flushAllSessions();

  app.model.script(text('All quiet.'));
  await enable();
  expect(running).toEqual([[app.workspace.id], []]);
  const sent = JSON.stringify(app.model.turns.at(-1));
  const booked =
    /User, \w{3}, \w{3} \d+: I have booked it, see \{memoryPath\}\\+nAgent, \w{3}, \w{3} \d+: Done\./;
  expect(sent).toMatch(booked);
  for (const part of ['Offsite', inRaw(memory)]) expect(sent).toContain(part);
  expect(sent).not.toContain('<!-- @');
  expect(sessions()).toMatchObject([{ hidden: true, hasUnread: true }]);
  expect(completedAt()).toBeDefined();

  const bystanders = ['notes.md', 'heartbeat.md'].map((name) => join(getMemoryDir(), name));
  for (const file of bystanders) writeFileSync(file, '---\nname: Heartbeat\n---\nMine');
  const ownChat = await app.create({ label: 'heartbeat' });
  const answered = await app.create({ label: 'heartbeat', hidden: true });
  setSessionDraft(answered.id, 'Tell Anna that');
  const awaiting = await app.create({ label: 'heartbeat', hidden: true });
  awaiting.replyAwaitedUntil = Date.now() + 60_000;
  const drafter = await app.create({ label: 'heartbeat', hidden: true });
  drafters.push(drafter.id);
  const edited = await app.create({ label: 'heartbeat', hidden: true });
  await fileClockPasses();
  writeFileSync(join(app.manager.getSessionPath(edited.id)!, 'agenda.md'), 'Mine');
  withConfig((config) => {
    config.heartbeatSessionIds = { [app.workspace.id]: ownChat.id };
  });
  await write({
    global: { spriteId: 'fox_1', model: 'other' },
    workspaceIds: [app.workspace.id, '/../notes'],
  });
  await service.reset();
  expect(await read()).toMatchObject({ workspaceIds: [], introSeen: true });
  expect((await read()).global).toEqual({ spriteId: 'fox_1' });
  expect(await service.activateHeartbeatForConnectedIntegration(app.workspace.id, 'gmail')).toBe(false);
  expect(sessions().map(({ id }) => id)).toEqual([ownChat.id]);
  for (const { id } of [answered, awaiting, drafter, edited])
    expect(app.manager.context.sessions.get(id)).toMatchObject({ hidden: false });
  expect([memory, ...bystanders].map((file) => existsSync(file))).toEqual([false, true, true]);
});

test('the heartbeat hears what a chat is still at work on, and what the user has stopped there', async () => {
  const { app, enable, service } = await startHeartbeat();
  app.model.script(text('The venue is free. '.repeat(10)));
  const offsite = await app.create({ name: 'Offsite' });
  await app.turn(offsite, 'Plan the offsite');
  await app.manager.flushAllSessions();
  const answer = Promise.withResolvers<void>();
  app.model.script(stall(answer.promise), stall(answer.promise), text('All quiet.'));
  await app.manager.sendMessage(offsite.id, 'Cancel the hotel');
  await eventually(() => expect(app.model.turns).toHaveLength(2));
  await app.manager.cancelProcessing(offsite.id);
  await app.settled(2);
  await app.manager.sendMessage(offsite.id, 'Write to the hotel');
  await eventually(() => expect(app.model.turns).toHaveLength(3));
  await enable();
  const [digest] = /<recent_sessions>.*<.recent_sessions>/.exec(app.model.turns.at(-1)!.raw) ?? [];
  expect(digest).toMatch(
    /still at work.*: Cancel the hotel\\nUser: \(stopped the agent\)\\nUser, .*: Write to the hotel\\n</,
  );
  answer.resolve();
  await app.settled(4);

  const options = ['2', '9'].map((label) => ({ label, description: '' }));
  const questions = [{ question: 'For how many?', header: 'Guests', options, multiSelect: false }];
  app.model.script(toolUse('AskUserQuestion', { questions }), text('All quiet.'));
  await app.manager.sendMessage(offsite.id, 'Book dinner');
  await eventually(() => expect(offsite.pendingUserActionRequests).toHaveLength(1));
  await service.requestImmediateHeartbeatRun([app.workspace.id]);
  expect(app.model.turns.at(-1)?.raw).toContain('once the user has answered it there');
  await app.manager.cancelProcessing(offsite.id);
});

test('the next briefing leaves the earlier ones read, and in the list if the user has begun to answer', async () => {
  const { app, enable, service, sessions } = await startHeartbeat();
  const run = () => service.requestImmediateHeartbeatRun([app.workspace.id]);
  await enable();
  const { id } = sessions()[0]!;
  setSessionDraft(id, 'Tell Anna that');
  await run();
  await run();
  expect(sessions().map(({ hasUnread }) => hasUnread === true)).toEqual([true, false]);
  expect(app.manager.getSessions().find((session) => session.id === id)).toMatchObject({ hidden: false });
});

test('a run that has handed over a document is kept with it', async () => {
  const { app, enable, sessions } = await startHeartbeat();
  app.model.script(
    toolUse('Bash', { command: 'echo Rent > notes.md' }),
    toolUse('mcp__session__present_work_result', { filePath: 'notes.md' }),
    text('Your notes for Monday are ready.'),
  );
  await enable();
  const ids = sessions().map(({ id }) => id);
  await eventually(async () => expect(await app.manager.findUsedRuns(ids)).toEqual(ids));
});

test('a briefing that the user archives is in the archive like any chat', async () => {
  const { app, enable, sessions } = await startHeartbeat();
  app.model.script(text('Anna waits for the lease.'));
  await enable();
  const [briefing] = sessions();
  await archiveSession(app.manager.context, briefing!.id);
  expect(sessions()).toEqual([]);
  expect(app.manager.getSessions()).toMatchObject([{ id: briefing!.id, isArchived: true, hidden: false }]);
});

test('a briefing stays new until there is another, also where the next run fails, which is news too', async () => {
  const { app, enable, service, sessions } = await startHeartbeat();
  const run = () => service.requestImmediateHeartbeatRun([app.workspace.id]);
  const unread = () => sessions().flatMap(({ hasUnread, preview }) => (hasUnread ? preview : []));
  app.model.script(text('Anna waits for an answer.'));
  await enable();
  let isDown = true;
  app.model.intercept(() => (isDown ? apiError(400, 'invalid_request_error', 'Refused') : undefined));
  await run();
  expect(unread()).toEqual(['Run heartbeat check', 'Anna waits for an answer.']);
  isDown = false;
  app.model.script(text('All quiet.'));
  await run();
  expect(unread()).toEqual(['All quiet.']);
});

test('what the agent says of an awaited reply stays new beside the next briefing', async () => {
  const { app, enable, service, sessions } = await startHeartbeat();
  await enable();
  const sent = { sessionId: sessions()[0]!.id, cardId: 'card', actionKind: 'email' };
  await app.manager.dispatchSystemEvent({
    ...sent,
    resolution: 'executed',
    replyAwaitedUntil: Date.now() - 1,
  });
  async function unreadAfter(briefing: string) {
    app.model.script(text(briefing));
    await service.requestImmediateHeartbeatRun([app.workspace.id]);
    return sessions().flatMap(({ hasUnread, preview }) => (hasUnread ? preview : []));
  }
  expect(await unreadAfter('Anna is asked.')).toEqual(['Anna is asked.']);
  app.model.script(text('Anna has not answered.'));
  await app.manager.dispatchAwaitedReplyResolution({ ...sent, outcome: 'timeout' });
  await app.settled(3);
  expect(await unreadAfter('All quiet.')).toEqual(['All quiet.', 'Anna has not answered.']);
});

test('the next run looks back to the start of the last one that knew the apps', async () => {
  const { app, enable, service, completedAt } = await startHeartbeat();
  let mailCameAt = 0;
  app.model.script(() => {
    mailCameAt = Date.now();
    return text('All quiet.');
  });
  await enable();
  const lookedAt = completedAt();
  expect(lookedAt).toBeLessThan(mailCameAt);

  vi.spyOn(app, 'backendFetch').mockRejectedValueOnce(new Error('Offline'));
  await service.requestImmediateHeartbeatRun([app.workspace.id]);
  expect(app.model.turns.at(-1)?.raw).toContain('The list could not be loaded');
  expect(completedAt()).toBe(lookedAt);
});

test('an attempt that left no trace is repeated and its session deleted', async () => {
  const { app, enable, sessions, completedAt } = await startHeartbeat();
  vi.spyOn(app.manager, 'sendMessage').mockResolvedValueOnce({ blockedReason: 'Not now' });
  app.model.script(text('All quiet.'));
  await enable();
  const [only, ...others] = sessions();
  expect(others).toEqual([]);
  expect(transcriptOf((await app.manager.getSession(only!.id))!)).toContain('assistant: All quiet.');
  expect(completedAt()).toBeDefined();
});

test.each(['was moved', 'is on a server that does not answer'])(
  'the heartbeat goes on where the folder of the workspace %s',
  async (fate) => {
    const { app, enable, completedAt } = await startHeartbeat();
    const isMoved = fate === 'was moved';
    const workingDirectory = isMoved ? join(tempDir(), 'Work') : tempDir();
    if (!isMoved) server.silentFolder = workingDirectory;
    const { rootPath } = app.workspace;
    saveWorkspaceConfig(rootPath, { ...loadWorkspaceConfig(rootPath)!, defaults: { workingDirectory } });
    await enable();
    expect(completedAt()).toBeDefined();
    expect(existsSync(workingDirectory)).toBe(!isMoved);
  },
);

test('an attempt that used a tool is not repeated', async () => {
  const { app, enable, sessions, completedAt } = await startHeartbeat();
  app.model.script(toolUse('Bash', { command: 'true' }));
  app.model.intercept(({ raw }) =>
    raw.includes('"tool_result"') ? apiError(400, 'invalid_request_error', 'Refused') : undefined,
  );
  await enable();
  expect([sessions().length, completedAt()]).toEqual([1, undefined]);
});

test.each([
  ['at work', 1],
  ['before the agent has begun', 0],
])('a run that is stopped %s starts again only when the user retries it', async (_when, steps) => {
  const { app, enable, sessions } = await startHeartbeat();
  app.model.script(stall());
  const run = enable();
  const session = await eventually(() => app.manager.context.sessions.require(sessions()[0]!.id));
  await eventually(() => expect(session.entries).toHaveLength(1));
  if (steps > 0) await eventually(() => expect(app.model.turns).toHaveLength(steps));
  await app.manager.cancelProcessing(session.id);
  await run;
  expect([sessions().length, app.model.turns.length]).toEqual([1, steps]);

  app.model.script('All quiet.');
  await app.manager.retryLastMessage(session.id);
  await eventually(() => expect(app.model.turns).toHaveLength(steps + 1));
  for (const part of ['You are running the heartbeat', 'mark_mobile_log_swept'])
    expect(app.model.turns.at(-1)?.raw).toContain(part);
});

test('a run ends when the heartbeat is switched off', async () => {
  const { app, enable, write } = await startHeartbeat();
  app.model.script(stall());
  const run = enable();
  await eventually(() => expect(app.model.turns).toHaveLength(1));
  await write({ workspaceIds: [] });
  await run;
  expect(app.outcomes).toMatchObject([{ reason: 'interrupted' }]);
});

test('where the chats leave no room for the rest of the prompt, the oldest are left out', async () => {
  const { app, enable, write } = await startHeartbeat();
  for (const name of ['Older', 'Newer']) {
    await app.turn(await app.create({ name }), 'word '.repeat(300));
    await app.manager.flushAllSessions();
  }
  await write({ global: { prompt: `{sessionTranscripts}\n${'x'.repeat(77_500)}\nThe last step.` } });
  await enable();
  const sent = app.model.turns.at(-1)?.raw;
  for (const part of ['Newer', 'The last step.']) expect(sent).toContain(part);
  expect(sent).not.toContain('Older');
});

test('a run that waits for the user does not hold up the queue', async () => {
  const { app, enable, sessions } = await startHeartbeat();
  app.model.script(toolUse('Bash', { command: 'true' }), stall());
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const run = enable();
  await eventually(() => expect(app.model.turns).toHaveLength(2));
  const working = (await app.manager.getSession(sessions()[0]!.id))!;
  const waiting = Object.assign(working, { pendingUserActionRequests: [{ type: 'permission_request' }] });
  vi.spyOn(app.manager, 'getSession').mockResolvedValue(waiting);
  vi.advanceTimersByTime(5 * 60_000);
  await run;
  expect(sessions()).toHaveLength(1);
});

test('missed slots run once the model can be reached, after any restart, whatever the state file and other schedules hold', async () => {
  const { app, read, createService, sessions } = await startHeartbeat();
  const settings = {
    ...(await read()),
    workspaceIds: ['bad', app.workspace.id],
    workspaceOverrides: { bad: { cron: 'nonsense' } },
  };
  async function tickAfterRestart(day: number) {
    const service = createService();
    service.setCachedSettings(settings);
    await service.tick(new Date(2025, 2, day, 12, 30));
  }
  const reported = vi.spyOn(console, 'error').mockImplementation(() => {});
  mkdirSync(getMemoryDir(), { recursive: true });
  writeFileSync(join(getMemoryDir(), 'heartbeat-scheduler-state.json'), '{ broken');
  await tickAfterRestart(3);
  expect(sessions()).toHaveLength(0);

  const accept = await app.refuseKey();
  await tickAfterRestart(6);
  expect(sessions()).toHaveLength(0);

  accept();
  app.model.script(text('All quiet.'));
  await tickAfterRestart(6);
  await tickAfterRestart(6);
  expect(sessions()).toHaveLength(1);
  expect(readFileSync(getHeartbeatMemoryPath(app.workspace.id), 'utf8')).toContain('# Heartbeat Memory');
  expect(reported).toHaveBeenCalled();
});

test('of two writes on one version the second conflicts, and a custom schedule is refused', async () => {
  const { resource, read, write, service } = await startHeartbeat();
  const base = { ...(await read()), ...PAGE };
  const replies = await Promise.all(
    ['A', 'B'].map((spriteName) => resource.update({ ...base, global: { spriteName } })),
  );
  expect(replies.map((reply) => (reply.ok ? 'ok' : reply.error.category)).sort()).toEqual(['conflict', 'ok']);
  expect(await write({ global: { cron: '* * * * *' } })).toMatchObject({
    error: { category: 'input_invalid' },
  });

  service.setUser('someone@example.com');
  service.setUser(null);
  expect(service.getCachedSettings()).toBeNull();
});

test('a connected app turns a workspace on, unless the user turned it off', async () => {
  const { service, read, write } = await startHeartbeat();
  await write({ workspaceOverrides: { off: { explicitlyDisabled: true } } });
  const activate = (workspaceId: string, app: string) =>
    service.activateHeartbeatForConnectedIntegration(workspaceId, app);
  expect([await activate('off', 'slack'), await activate('a', 'zoom')]).toEqual([false, false]);
  // They race, so one of them needs its second attempt.
  expect(await Promise.all([activate('a', 'slack-2'), activate('b', 'gmail')])).toEqual([true, true]);
  await Promise.all([
    service.persistCornerPreference('one', 'bottom-left'),
    service.persistCornerPreference('two', 'bottom-right'),
  ]);
  const { workspaceIds, introSeen, global } = await read();
  expect([workspaceIds.toSorted(), introSeen]).toEqual([['a', 'b'], false]);
  expect(global.cornerPreferences).toEqual({ one: 'bottom-left', two: 'bottom-right' });
});

test('legacy settings join a chosen companion, and never replace real settings', async () => {
  const { app, read, write } = await startHeartbeat();
  const { cron } = HEARTBEAT_SCHEDULE_PRESETS[1];
  const leaveLegacy = (heartbeatSpriteName: string) =>
    withConfig((config) =>
      Object.assign(config, {
        heartbeatMigratedToBackend: false,
        heartbeatSpriteName,
        heartbeatCron: cron,
        heartbeatWorkspaceIds: ['gone', app.workspace.id],
      }),
    );
  await write({ global: { spriteId: 'fox_1' } });
  leaveLegacy('Kale');
  await migrateHeartbeatSettingsToBackendIfNeeded(() => Promise.reject(new Error('Offline')));
  expect(loadStoredConfig()?.heartbeatMigratedToBackend).toBe(false);
  expect(await migrateHeartbeatSettingsToBackendIfNeeded(app.backendFetch)).toEqual({ uploaded: true });

  leaveLegacy('Moss');
  expect(await migrateHeartbeatSettingsToBackendIfNeeded(app.backendFetch)).toEqual({ uploaded: false });
  expect(loadStoredConfig()?.heartbeatMigratedToBackend).toBe(true);
  expect(await read()).toMatchObject({
    global: { spriteId: 'fox_1', spriteName: 'Kale', cron },
    workspaceIds: [app.workspace.id],
  });
});

test('each account gets a line, from which the Slack workspaces are read', () => {
  const lines = formatHeartbeatCatalogItem({
    name: 'Slack',
    slug: 'slack',
    provider: 'slack',
    status: 'connected',
    connectedAccounts: [
      { id: '42', accountIndex: 0, state: 'connected', label: 'Acme' },
      { id: '', accountIndex: 1, state: 'degraded' },
    ],
  });
  expect(lines).toEqual(['- Slack: connected (slack: Acme, source_id=42)', '- Slack: degraded (slack-2)']);
  expect(buildSlackWorkspacesBlock(lines)).toBe(
    '<slack_workspaces>\n- slack\n- slack-2\n</slack_workspaces>\n',
  );
});
