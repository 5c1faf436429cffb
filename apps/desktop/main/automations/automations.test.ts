/*
 * Exercises the automation service together with a real session manager and janitor, against a
 * scripted model and workspace files in temporary folders. Most tests create an automation, move
 * the schedule on by passing times to tick or run, wait for the sessions to settle, and then look
 * at the run history, the sessions or the text that the model received. Times are mostly on one
 * fixed day, while the creation of an automation uses the real clock, so a first tick often sets
 * the starting point for those that follow. The test of a system wake has to stay at the end.
 */
import { EventEmitter } from 'node:events';
import { existsSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { AutomationEnabledChange } from '@ostral/contract/pushed-events';
import { startOfMinute } from '@ostral/core/automations/cron-schedule';
import {
  addLlmConnection,
  getDefaultLlmConnection,
  getLlmConnections,
} from '@ostral/shared/config/llm-connections';
import { addWorkspace } from '@ostral/shared/config/workspaces';
import { setErrorReporter } from '@ostral/shared/logging/error-reporter';
import { installSystemWakeTracking } from '@ostral/shared/scheduler/background-readiness';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { skillText, writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { loadWorkspaceConfig, saveWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import { fileClockPasses } from '@ostral/testkit/file-clock';
import { apiError, inRaw, lastToolResults, stall, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { connectToolServer } from '@ostral/testkit/tool-client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createLabel } from '../labels/label-operations';
import { createLabelsHandler } from '../labels/labels-resource';
import { SessionJanitor } from '../sessions/janitor/session-janitor';
import { archiveSession, unarchiveSession } from '../sessions/metadata/flag-and-archive';
import { markSessionRead } from '../sessions/metadata/read-marks';
import { setSessionLabel } from '../sessions/metadata/session-labels';
import { renameSession, updateWorkingDirectory } from '../sessions/metadata/session-settings';
import { eventually, startSessionManager } from '../sessions/session-manager.fixture';
import type { SessionServices } from '../sessions/session-services';
import { setUpWindows } from '../window/windows.fixture';
import { WorkspaceTransitionCoordinator } from '../workspace/workspace-transitions';
import { createWorkspacesResource } from '../workspace/workspaces-resource';
import { AutomationService } from './automation-service';
import { describeEarlierRuns, prepareRunPrompt } from './run-session';

const HOURLY = { name: 'Digest', prompt: 'Sum up', cron: '0 * * * *', timezone: 'UTC', enabled: true };
/**
 * Formats in the time zone of the machine, as there is no timeZone option. Expectations built with
 * it therefore hold wherever the tests run.
 */
const inWords = (time: number) =>
  new Date(time).toLocaleString('en-US', { dateStyle: 'medium', timeStyle: 'short' });
/** What a run is told of those before it. */
const FAILED_RUN = /A run has failed, and none has brought a result since\. It was due on Mar 5, 2026/;
/**
 * Takes hours and minutes, or seconds as well: '10:30' and '14:00:30' both work. The Z makes it
 * UTC, to match the time zone of HOURLY.
 */
const at = (time: string) => Date.parse(`2026-03-05T${time}Z`);

async function setUp(overrides?: Partial<SessionServices>) {
  const app = await startSessionManager(overrides);
  const janitor = new SessionJanitor(app.manager);
  const changes: AutomationEnabledChange[] = [];
  // Makes a further service on the same workspace and session manager. It has empty caches and
  // knows only what is in the files, which is how the tests stand in for a restart of the app.
  const launch = () =>
    new AutomationService({
      sessionManager: app.manager,
      sessionJanitor: janitor,
      broadcastInvalidation: () => {},
      // The switches announced by all services of one setup end up in the same array, in the order
      // in which they happen.
      broadcastEnabledChange: (change) => changes.push(change),
    });
  return {
    app,
    janitor,
    changes,
    launch,
    service: launch(),
    workspaceId: app.workspace.id,
    root: app.workspace.rootPath,
  };
}

test.each([
  ['please execute /daily-brief  ', '/daily-brief', ['daily-brief']],
  [
    'Please execute /a and /daily-brief, /a, x/b',
    'Please execute /a and /daily-brief, /a, x/b',
    ['a', 'daily-brief'],
  ],
  ['Read /etc/hosts', 'Read /etc/hosts', []],
])('the prompt %j', (prompt, text, skillSlugs) => {
  // The polite opening goes only where the workflow is all that the prompt holds. In the second
  // case the text stays whole, "/a" is listed once although it occurs twice, and the "/b" in "x/b"
  // does not count. "/etc/hosts" names none of the known slugs.
  expect(prepareRunPrompt(prompt, ['daily-brief', 'a', 'b'])).toEqual({ text, skillSlugs });
});

test('absent fields take defaults or stay, null clears, and a refused change writes nothing', async () => {
  const { service, workspaceId, root } = await setUp();
  // The workspace is given by its name here and by its id further down; both lead to the same
  // store.
  const created = service.create('work', {
    name: ' Digest ',
    prompt: 'p',
    cron: '0 9 * * *',
    icon: 'sun',
    effort: 'low',
  });
  expect(created).toMatchObject({
    name: 'Digest',
    enabled: false,
    model: 'claude-sonnet-4-6',
    sessionRetentionCount: 5,
  });

  // Null has two meanings: it removes the model, so that the property is gone, but it stays as a
  // value for the retention count, where an absent field would leave the 5 in place.
  const updated = service.update(workspaceId, created.id, { model: null, sessionRetentionCount: null });
  expect(updated).toMatchObject({ icon: 'sun', effort: 'low', sessionRetentionCount: null });
  expect(updated).not.toHaveProperty('model');

  for (const [input, message] of [
    [{}, 'No fields to update. Pass at least one automation field.'],
    [{ name: ' ' }, 'name: Name cannot be empty'],
    [{ timezone: 'Mars' }, "Unknown timezone 'Mars'"],
    [{ labelId: 'nope' }, "Label 'nope' not found"],
  ] as const)
    expect(() => service.update(workspaceId, created.id, input)).toThrow(message);
  // After four refused changes the list still equals the last accepted state, so the checks come
  // before the write.
  expect(service.list(workspaceId)).toEqual([updated]);

  // The file is replaced behind the back of the service. The store has to notice this by the stamp
  // of the file and must not answer from its cache.
  writeFiles(root, { 'automations.json': '{"automations": []}' });
  expect(() => service.get(workspaceId, created.id)).toThrow(`No automation with ID '${created.id}' found.`);
});

test('missed slots run once after a restart, in a hidden session, and no slot runs twice', async () => {
  const { app, service, launch, workspaceId } = await setUp();
  const { id } = service.create(workspaceId, HOURLY);
  // Sets the starting point to 10:30. The second service then finds 11:00, 12:00 and 13:00 due,
  // and runs once, for the last of them.
  await service.tick(at('10:30'));
  const second = launch();
  await second.tick(at('13:00'));
  expect(await app.settled(1)).toMatchObject({ reason: 'complete' });
  await eventually(() => expect(second.listRuns(workspaceId, id)).toMatchObject([{ isUnderWay: false }]));
  const restarted = launch();
  // A minute later, and in yet another service, nothing is due. The list below has to hold the one
  // run still.
  await restarted.tick(at('13:01'));
  const [session] = app.manager.getSessions();
  expect(session).toMatchObject({
    hidden: true,
    name: expect.stringMatching(/^Digest — /),
    triggeredBy: { automationId: id },
  });
  expect(restarted.listRuns(workspaceId, id)).toMatchObject([
    { status: 'completed', trigger: 'schedule', scheduledFor: at('13:00'), sessionId: session?.id },
  ]);

  await restarted.tick(at('14:00'));
  await app.settled(2);
  // Pausing and resuming starts the schedule anew, so the 14:00 slot comes up a second time in the
  // next tick. The history is what keeps it from running again, and the skip is recorded as
  // "Scheduled time already executed".
  for (const enabled of [false, true]) restarted.update(workspaceId, id, { enabled });
  await restarted.tick(at('14:00:30'));
  const { manager } = app;
  const createSession = manager.createSession.bind(manager);
  const ticked = Promise.withResolvers<void>();
  // Holds back the session of the manual run until the tick at 15:00 is over. Only so is the run
  // still being started when the slot falls due, which gives the entry "Previous run still in
  // progress".
  vi.spyOn(manager, 'createSession').mockImplementationOnce((...args) =>
    ticked.promise.then(() => createSession(...args)),
  );
  const manual = restarted.run(workspaceId, id);
  await restarted.tick(at('15:00'));
  ticked.resolve();
  await manual;
  await app.settled(3);
  expect(
    restarted
      .listRuns(workspaceId, id)
      .flatMap(({ error }) => error ?? [])
      .sort(),
  ).toEqual(['Previous run still in progress', 'Scheduled time already executed']);
});

test('what falls due while the provider refuses the key runs once when it no longer does, also after a restart and a new name', async () => {
  const { app, service, launch, workspaceId } = await setUp();
  const { id } = service.create(workspaceId, HOURLY);
  await service.tick(at('10:30'));
  // The returned function lets the provider accept the key again.
  const accept = await app.refuseKey();
  // Three ticks and two due slots leave one entry in the history: the first notes that the run is
  // put off, and the later ones add nothing while it waits.
  for (const time of ['11:00', '11:01', '12:00']) await service.tick(at(time));
  expect(service.listRuns(workspaceId, id)).toMatchObject([
    { status: 'skipped', scheduledFor: at('11:00'), error: expect.stringContaining('Put off until') },
  ]);
  expect(app.manager.getSessions()).toEqual([]);

  const restarted = launch();
  await restarted.tick(at('12:01'));
  // All fields are sent, as the form does, but cron, timezone and enabled keep their values. The
  // store therefore leaves the scheduler state alone, and the waiting slot survives the new name.
  restarted.update(workspaceId, id, { ...HOURLY, name: 'News' });
  accept();
  // The slot that runs now is 12:00, the latest one due, and not 11:00 as well. The tick at 12:03
  // shows that it is used up.
  await restarted.tick(at('12:02'));
  await restarted.tick(at('12:03'));
  expect(restarted.listRuns(workspaceId, id)).toMatchObject([
    { status: 'completed', scheduledFor: at('12:00') },
    { status: 'skipped' },
  ]);
  await app.settled(1);
});

test('a run that the user starts while one is due is that run, unless the provider refuses the key', async () => {
  const { app, service, workspaceId } = await setUp();
  const { id } = service.create(workspaceId, HOURLY);
  // Waits until the run is no longer under way, since a second call during it would only return
  // the same run.
  const runToEnd = async () => {
    const run = await service.run(workspaceId, id, at('11:02'));
    await eventually(() => expect(service.listRuns(workspaceId, id)[0]).toMatchObject({ isUnderWay: false }));
    return run;
  };
  await service.tick(at('10:30'));
  const accept = await app.refuseKey();
  // With the key refused, the run that the user asks for goes ahead as a manual one and leaves the
  // 11:00 slot waiting.
  expect(await service.run(workspaceId, id, at('11:01'))).toMatchObject({ trigger: 'manual' });
  await app.settled(1);
  accept();
  // Once the key is accepted, the first call takes over the waiting slot and the second finds
  // none, although both are made for 11:02. The tick at 11:03 then has nothing left to do, which
  // makes three runs in all.
  for (const run of [{ scheduledFor: at('11:00') }, { trigger: 'manual' }])
    expect(await runToEnd()).toMatchObject(run);
  await service.tick(at('11:03'));
  expect(service.listRuns(workspaceId, id)).toHaveLength(3);
});

test('a slot that passes before the first look at a new schedule is caught up', async () => {
  const { app, service, workspaceId } = await setUp();
  // The slot lies up to two minutes ahead of the real clock, so it is sure to come after the
  // creation. Created at 09:00:20, the automation is due at 09:02.
  const slot = startOfMinute(Date.now() + 2 * 60_000);
  const cron = `${slot.getUTCMinutes()} ${slot.getUTCHours()} * * *`;
  const { id } = service.create(workspaceId, { ...HOURLY, cron });
  // The first look comes eight hours late. The slot counts only because creating the automation
  // has stored a starting point, and as the cron is daily, no second one falls into that time.
  await service.tick(slot.getTime() + 8 * 60 * 60_000);
  expect(service.listRuns(workspaceId, id)).toMatchObject([{ scheduledFor: slot.getTime() }]);
  await app.settled(1);
});

test('after a day away three runs start, and the others as soon as these have ended', async () => {
  const { app, service, workspaceId } = await setUp();
  const ids = [1, 2, 3, 4, 5].map((n) => service.create(workspaceId, { ...HOURLY, name: `Digest ${n}` }).id);
  const started = () => ids.filter((id) => service.listRuns(workspaceId, id).length > 0).length;
  await service.tick(at('10:30'));
  // With the model stalled, no run can end and give up its place before the count is taken.
  const answer = app.model.intercept(() => stall());
  await service.tick(at('13:00'));
  // A further tick starts nothing while three are at work, although two automations are still due.
  await service.tick(at('13:01'));
  expect(started()).toBe(3);
  answer();
  // The stalled runs are stopped by hand. Each ending frees a place, and the next ticks give these
  // to the two that are waiting.
  for (const { id } of app.manager.getSessions()) await app.manager.cancelProcessing(id);
  await app.settled(3);
  await eventually(async () => {
    // The tick is repeated inside the retry, because the places may be free only a moment after
    // the sessions have settled.
    await service.tick(at('13:02'));
    expect(started()).toBe(5);
  });
  await app.settled(5);
});

test('an automation whose runs take longer than its interval keeps no other from running', async () => {
  const { app, service, workspaceId } = await setUp();
  service.create(workspaceId, { ...HOURLY, name: 'Prices' });
  const { id } = service.create(workspaceId, { ...HOURLY, name: 'Summary', cron: '30 13 * * *' });
  const answer = app.model.intercept(() => stall());
  // Prices takes one place each at 11:00, 12:00 and 13:00, and none of these runs ends. At 14:00
  // Summary has been due since 13:30 and Prices is due again, but there is no place for either.
  for (const time of ['10:30', '11:00', '12:00', '13:00', '14:00']) await service.tick(at(time));
  expect(service.listRuns(workspaceId, id)).toEqual([]);
  answer();
  // Frees one place. It has to go to Summary, although Prices is waiting as well.
  await app.manager.cancelProcessing(app.manager.getSessions()[0]!.id);
  await eventually(async () => {
    await service.tick(at('14:01'));
    expect(service.listRuns(workspaceId, id)).toHaveLength(1);
  });
  // Three sessions of Prices and one of Summary: the fourth run of Prices has not been started.
  expect(app.manager.getSessions()).toHaveLength(4);
});

test('a broken file or schedule is reported and holds up nothing else', async () => {
  const { app, service, root } = await setUp();
  const reported = vi.fn();
  setErrorReporter(reported);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const otherRoot = tempDir();
  addWorkspace({ id: 'other', name: 'Other', rootPath: otherRoot });
  const automations = [
    { ...HOURLY, id: 'bad', name: 'A', cron: 'never' },
    { ...HOURLY, id: 'good' },
  ];
  // One workspace has an unreadable list of automations. The other has a cron that means nothing
  // and a scheduler state that breaks off, next to a sound automation.
  writeFiles(root, { 'automations.json': '{ broken' });
  writeFiles(otherRoot, {
    'automations.json': JSON.stringify({ automations }),
    'automation-scheduler-state.json': '{ cut',
  });

  await service.tick(at('10:00'));
  await service.tick(at('10:01'));
  await service.tick(at('10:02'));
  // Three ticks over the same faults bring two reports in all, and not new ones every minute.
  expect(reported).toHaveBeenCalledTimes(2);
  expect(service.listRuns('other', 'good')).toMatchObject([{ status: 'completed' }]);
  // Creating must fail here and leave the file as it is. Writing a new list would wipe out what
  // the user may still be able to repair.
  expect(() => service.create(app.workspace.id, HOURLY)).toThrow('automations.json is not valid JSON');
  expect(readFileSync(join(root, 'automations.json'), 'utf8')).toBe('{ broken');
  await app.settled(1);
});

test('of the runs beyond the retention those stay that the user has used or that still work', async () => {
  const { app, janitor, service, workspaceId } = await setUp();
  const { id } = service.create(workspaceId, { ...HOURLY, enabled: false, sessionRetentionCount: 2 });
  let turns = 0;
  const run = async (command: string, inBackground = false) => {
    app.model.script(toolUse('Bash', { command, run_in_background: inBackground }));
    const { sessionId } = await service.run(workspaceId, id);
    // settled waits for a given number of endings since the start of the app, so every turn has to
    // be counted, including those that a message or an event brings about.
    await app.settled(++turns);
    return sessionId!;
  };
  const pathIn = (sessionId: string, name: string) => join(app.manager.getSessionPath(sessionId)!, name);
  const writeReport = 'echo Draft > report.md';

  // The command goes on in the background after the turn is over, so this session is still at work
  // when the sweep comes.
  const working = await run('sleep 600', true);
  const answered = await run(writeReport);
  await app.turn({ id: answered }, 'And tomorrow?');
  turns++;
  const sent = await run(writeReport);
  const card = { cardId: 'card', actionKind: 'phone_call' };
  await app.manager.dispatchSystemEvent({ ...card, resolution: 'executed', sessionId: sent });
  const edited = await run(writeReport);
  // The report is changed after the run has written it, which marks the session as used. The
  // dismissed card alone must not be what keeps it, nor what hides the change.
  writeFileSync(pathIn(edited, 'report.md'), 'Mine');
  await app.manager.dispatchSystemEvent({
    ...card,
    resolution: 'dismissed',
    sessionId: edited,
    wakesAgent: true,
  });
  await app.settled(++turns);
  const renamed = await run(writeReport);
  renameSync(pathIn(renamed, 'report.md'), pathIn(renamed, 'Final.md'));
  const named = await run('echo');
  renameSession(app.manager.context, named, 'The one to keep');
  // The calls are awaited from left to right, so the first run stays unread and the second is the
  // one that gets read later.
  const [unseen, seen] = [await run(writeReport), await run(writeReport)];
  const latest = [await run('echo'), await run(writeReport)];
  await janitor.kick();
  // Being beyond the two latest is not enough: nobody has read this one yet, so the first sweep
  // has to leave it.
  expect(app.manager.getSessions().map(({ id }) => id)).toContain(seen);
  await markSessionRead(app.manager.context, seen);
  await janitor.kick();

  // Of the ten runs only the read and untouched one is gone. The two latest fill the retention
  // count, and the other seven stay for a reason of their own.
  const left = app.manager.getSessions();
  expect(left.map((session) => session.id).sort()).toEqual(
    [working, answered, sent, edited, renamed, named, unseen, ...latest].sort(),
  );
  // Staying is not the same as being shown: only the chat in which the user wrote and the one they
  // named are no longer hidden.
  expect(left.flatMap((session) => (session.hidden ? [] : session.id)).sort()).toEqual(
    [answered, named].sort(),
  );
});

test('the reports that the user has archived stay when the archiving of later ones is undone, and so do those that nobody has read', async () => {
  const { app, janitor, service, workspaceId } = await setUp();
  const { id } = service.create(workspaceId, { ...HOURLY, enabled: false, sessionRetentionCount: 1 });
  const runs: string[] = [];
  const run = async () => {
    const { sessionId = '' } = await service.run(workspaceId, id);
    // push returns the new length, which is also the number of turns that must have ended by now.
    await app.settled(runs.push(sessionId));
    return sessionId;
  };
  const runAndRead = async () => {
    const sessionId = await run();
    await markSessionRead(app.manager.context, sessionId);
    return sessionId;
  };
  await runAndRead();
  await archiveSession(app.manager.context, await runAndRead());
  // Archived and taken back without ever being read. It must come out of this unarchived, while
  // the two before it stay archived.
  const unread = await run();
  await archiveSession(app.manager.context, unread);
  await unarchiveSession(app.manager.context, unread);
  await runAndRead();
  await janitor.kick();
  // In the order of the runs. All four still exist after the sweep, although the retention count
  // is 1.
  const archived = [true, true, false, false];
  expect(app.manager.getSessions().map((session) => [session.id, session.isArchived ?? false])).toEqual(
    expect.arrayContaining(runs.map((each, index) => [each, archived[index]])),
  );
});

test('what the user wrote into the document of an automation can be had back once the run is cleared away that replaced it', async () => {
  const { app, janitor, service, workspaceId, root } = await setUp();
  const workingDirectory = tempDir();
  const status = join(workingDirectory, 'Status.md');
  writeFileSync(status, 'Day 0');
  const daily = { ...HOURLY, enabled: false, sessionRetentionCount: 1, workingDirectory };
  const { id } = service.create(workspaceId, daily);
  // Each run reads the same document and then overwrites it. On the first day the user writes into
  // it between the two steps, so that the command destroys text which the run never saw.
  for (const day of [1, 2, 3]) {
    app.model.script(
      toolUse('Read', { file_path: status }),
      async () => {
        // Lets the clock of the file system move on, so that the user's write can be told from
        // what the run has read by its time.
        await fileClockPasses();
        if (day === 1) writeFileSync(status, 'Ms Ito rang');
        return toolUse('Bash', { command: `echo Day ${day} > Status.md` });
      },
      'Done.',
    );
    const { sessionId } = await service.run(workspaceId, id);
    await app.settled(day);
    await fileClockPasses();
    await markSessionRead(app.manager.context, sessionId!);
  }
  // With a retention of 1 and all three runs read, two sessions go. The first of them is the one
  // whose run replaced the user's text.
  await janitor.kick();
  expect(app.manager.getSessions()).toHaveLength(1);
  const versions = join(root, 'former-versions');
  // The names are searched at any depth, because the copies lie in subfolders whose names do not
  // matter here.
  const copies = readdirSync(versions, { recursive: true, encoding: 'utf8' }).filter((name) =>
    name.endsWith('Status.md.kept'),
  );
  expect(copies.map((name) => readFileSync(join(versions, name), 'utf8'))).toContain('Ms Ito rang');
});

test('what a run had written when it was cut short does not pass for a change of the user', async () => {
  const { app, service, workspaceId } = await setUp();
  const { id } = service.create(workspaceId, { ...HOURLY, enabled: false });
  app.model.script(toolUse('Bash', { command: 'echo Draft > report.md' }), stall());
  void service.run(workspaceId, id).catch(() => {});
  // A second request to the model means that the command has finished and the report exists. A
  // restart before that would prove nothing.
  await eventually(() => expect(app.model.turns).toHaveLength(2));
  await app.restart();
  const runs = app.manager.getSessions().map((session) => session.id);
  // The report was written by a run that never ended properly. It still belongs to the run, so the
  // session does not count as used.
  expect([runs.length, await app.manager.findUsedRuns(runs)]).toEqual([1, []]);
  await fileClockPasses();
  // Now the content differs from what the run had left, and the same session counts as used.
  writeFiles(app.manager.getSessionPath(runs[0]!)!, { 'report.md': 'Mine' });
  expect(await app.manager.findUsedRuns(runs)).toEqual(runs);
});

test('a run is kept whose own folder holds a report that was handed over, by itself or another chat', async () => {
  const { app, service, workspaceId, root } = await setUp();
  const { id } = service.create(workspaceId, { ...HOURLY, enabled: false });
  const present = (filePath: string) => toolUse('mcp__session__present_work_result', { filePath });
  const elsewhere = join(root, 'Close.csv');
  writeFileSync(elsewhere, 'Rent,900');
  const runs: string[] = [];
  // All three runs write a report into their own folder. The first hands over nothing, the second
  // its own report, and the third a file that lies elsewhere.
  for (const replies of [[], [present('report.md')], [present(elsewhere)]]) {
    app.model.script(toolUse('Bash', { command: 'echo Draft > report.md' }), ...replies, 'Done.');
    const { sessionId = '' } = await service.run(workspaceId, id);
    await app.settled(runs.push(sessionId));
  }
  const [left = '', given] = runs;
  // Only the second counts. A file from another folder does not depend on the session of the run,
  // so handing it over is no reason to keep that session.
  await eventually(async () => expect(await app.manager.findUsedRuns(runs)).toEqual([given]));
  const chat = await app.create({ model: 'claude-sonnet-4-6', name: 'Partners' });
  // Another chat now hands over the report of the first run. Clearing that run away would take the
  // file from under the chat, so it counts from here on.
  app.model.script(present(join(app.manager.getSessionPath(left)!, 'report.md')), 'Here it is.');
  await app.turn(chat, 'Give me the list');
  await eventually(async () => expect(await app.manager.findUsedRuns(runs)).toEqual([left, given]));
});

test.each([
  ['fails', 'Sum up', 'No tools'],
  ['is declined', '/texts', 'full_disk_access'],
])('a run whose send %s is listed as failed', async (_case, prompt, error) => {
  const { service, workspaceId, root } = await setUp({
    automationService: {
      // Throws while the session is being given its tools, which makes the send of an ordinary
      // prompt fail. The workflow "/texts" is turned down for the disk access that the probe
      // denies, and its error names that.
      createMcpServer: () => {
        throw new Error('No tools');
      },
    },
    fullDiskAccess: { probe: async () => false, notifyMissing: () => {} },
  });
  writeFiles(root, {
    'skills/texts/SKILL.md': skillText('Texts', 'requiredCapabilities: [full_disk_access]'),
  });
  const { id } = service.create(workspaceId, { ...HOURLY, prompt });
  // The call itself resolves with a session. That the send has failed shows only in the history,
  // and possibly a little later.
  const { sessionId } = await service.run(workspaceId, id);
  await eventually(() =>
    expect(service.listRuns(workspaceId, id)).toMatchObject([
      { status: 'failed', sessionId, error: expect.stringContaining(error) },
    ]),
  );
});

test('a run whose folder was renamed is listed as failed, and gets no empty one in its place', async () => {
  const { app, service, workspaceId } = await setUp();
  const folder = join(homedir(), 'Invoices');
  // The folder does not exist in the home directory of the test. The error has to name the
  // expanded path, and nothing may create the folder along the way.
  const { id } = service.create(workspaceId, { ...HOURLY, workingDirectory: '~/Invoices' });
  await service.run(workspaceId, id);
  await app.settled(1);
  await eventually(() =>
    expect(service.listRuns(workspaceId, id)).toMatchObject([
      { status: 'failed', error: expect.stringContaining(`"${folder}", which cannot be found`) },
    ]),
  );
  expect(existsSync(folder)).toBe(false);
});

test('automations stay in the folder in which they have worked when the workspace gets another default', async () => {
  const { app, service, workspaceId } = await setUp();
  const { backendFetch } = app;
  const workspaceTransitions = new WorkspaceTransitionCoordinator(backendFetch, setUpWindows().contexts, {
    closeWorkspace: async () => {},
  });
  const workspaces = createWorkspacesResource({
    backendFetch,
    workspaceTransitions,
    automationService: service,
  });
  // Goes through the resource of the workspaces and not the service, as it is the change of the
  // default there that holds the automations in their folder.
  const setDefault = (value: string) =>
    workspaces.update({ workspaceId, key: 'workingDirectory', value, __windowWebContentsId: 1 });
  const create = (name: string, enabled = true) =>
    service.create(workspaceId, { ...HOURLY, name, enabled }).id;
  const runIn = async (id: string) => {
    const { sessionId } = await service.run(workspaceId, id);
    // Waits for one ending more than there have been so far, so the helper can be used without a
    // count of turns.
    await app.settled(app.outcomes.length + 1);
    return app.manager.context.sessions.require(sessionId!).workingDirectory;
  };
  const [tidewater, osprey, moved] = [tempDir(), tempDir(), join(tempDir(), '2027')];

  const before = create('Before');
  const unused = create('Unused', false);
  // Before was set up without a default folder and stays so. Unused has never been switched on and
  // has no run, so it goes along with each new default.
  await setDefault(tidewater);
  const after = create('After');
  await setDefault(osprey);
  const last = create('Last');
  app.manager.connect({ automationService: service });
  const asked = { name: 'Asked for', prompt: 'Sum up', cron: '0 16 * * 5' };
  app.model.script(toolUse('mcp__automations__create_automation', asked), 'It is set up.');
  await app.turn(await app.create(), 'Do this every week');
  const byAgent = service.list(workspaceId).find(({ name }) => name === asked.name)!.id;
  // The folder itself is renamed and the default follows it. Automations held to the old path
  // would look for a folder that is gone, so Last is expected in the new one.
  renameSync(osprey, moved);
  await setDefault(moved);
  expect([await runIn(before), await runIn(after), await runIn(last)]).toEqual([undefined, tidewater, moved]);
  // The automation that the agent set up in a chat on the default folder moves along like one made
  // by hand, because that folder was not chosen for the chat.
  expect([await runIn(unused), await runIn(byAgent)]).toEqual([moved, moved]);
});

test.each([
  ['the folder of the chat in which it was set up', true],
  ['folders of its own, where that chat has none', false],
])('an automation works in %s', async (_, hasFolder) => {
  const { app, service, workspaceId, root } = await setUp();
  app.manager.connect({ automationService: service });
  const [usual, berg] = [tempDir(), tempDir()];
  // The workspace has a default that differs from the folder of the chat. Without it, a wrong
  // choice between the two could go unnoticed.
  saveWorkspaceConfig(root, { ...loadWorkspaceConfig(root)!, defaults: { workingDirectory: usual } });
  const chat = await app.create({ workingDirectory: berg });
  // As "Reset" does.
  if (!hasFolder) updateWorkingDirectory(app.manager.context, chat.id, getSessionPath(root, chat.id));
  // The workflow exists only in the folder of the chat. Whether the run finds it shows that the
  // folder is really used, and not merely stored.
  writeFiles(berg, { '.claude/skills/statement/SKILL.md': skillText('Statement') });
  const statement = { name: 'Statement', prompt: '/statement', cron: '0 9 1 * *' };
  app.model.script(toolUse('mcp__automations__create_automation', statement), 'It is set up.');
  await app.turn(chat, 'Do this every month');
  const { sessionId } = await service.run(workspaceId, service.list(workspaceId)[0]!.id);
  await app.settled(2);
  expect(app.manager.context.sessions.require(sessionId!).workingDirectory).toBe(
    hasFolder ? berg : undefined,
  );
  // Without the folder the run is told that there is no such workflow; with it, that sentence must
  // not appear.
  expect(app.model.turns.at(-1)?.raw.includes('This workspace has no workflow')).toBe(!hasFolder);
});

test('the runs of an automation go by its new name and label', async () => {
  const { app, service, workspaceId, root } = await setUp();
  const { id } = service.create(workspaceId, HOURLY);
  const { sessionId } = await service.run(workspaceId, id);
  await app.settled(1);
  service.update('work', id, { labelId: createLabel(root, { name: 'Huber' }).id });
  // The user takes the label off this one session. The next update changes only enabled, so it
  // must not put the label back.
  setSessionLabel(app.manager.context, sessionId!, undefined);
  service.update('work', id, { enabled: false });
  expect(app.manager.getSessions()[0]!.label).toBeUndefined();

  const { id: labelId } = createLabel(root, { name: 'Berg' });
  // A real change of name and label does reach the earlier session. The restart makes sure that it
  // was written to disk and not only changed in memory.
  service.update('work', id, { name: 'News of Berg', labelId });
  await app.restart();
  const run = {
    name: expect.stringMatching(/^News of Berg — /),
    label: labelId,
    triggeredBy: { automationId: id },
  };
  expect(app.manager.getSessions()).toMatchObject([run]);
});

test('a deleted label goes from the automations, too, whose chats would get the next one of its id', async () => {
  const { app, service, workspaceId } = await setUp();
  const labels = createLabelsHandler({
    sessionManager: app.manager,
    automationService: service,
    broadcastInvalidation: () => {},
  });
  const base = { workspaceId, __windowWebContentsId: 1 };
  // Neither name has a letter that could go into an id, so both labels get the id "label". The
  // second would otherwise take over what was filed under the first.
  await labels.create({ ...base, input: { name: '仕事' } });
  const { id } = service.create(workspaceId, { ...HOURLY, labelId: 'label' });
  await labels.delete({ ...base, labelId: 'label' });
  expect(await labels.create({ ...base, input: { name: '顧客' } })).toMatchObject({ data: { id: 'label' } });
  // Deleting the label has to clear it from the automation before the new one appears, or its runs
  // would be filed under a label that the user never gave it.
  expect(service.get(workspaceId, id).labelId).toBeUndefined();
});

test.each([
  ['Please execute /monthly-report', true],
  ['/monthly-report, then /daily', true],
  ['/daily in /tmp/reports, then /compact', false],
])('a run is told of a workflow that is gone: %s', async (prompt, isLost) => {
  const { app, service, workspaceId, root } = await setUp();
  writeFiles(root, { 'skills/daily/SKILL.md': skillText('Daily') });
  const { id } = service.create(workspaceId, { ...HOURLY, prompt });
  await service.run(workspaceId, id);
  await app.settled(1);
  // "/daily" exists, so the sentence about "/monthly-report" is expected in the first two cases
  // only. In the third, neither the path nor "/compact" may bring about such a notice.
  expect(app.model.turns[0]?.raw.includes(inRaw('This workspace has no workflow "/monthly-report".'))).toBe(
    isLost,
  );
});

test('a run cannot ask or wait for the user, and is told so; a later message finds them there', async () => {
  const { app, service, workspaceId } = await setUp();
  app.model.script(toolUse('Write', { file_path: join(homedir(), '.zshrc'), content: 'x' }));
  const { id } = service.create(workspaceId, HOURLY);
  const { sessionId } = await service.run(workspaceId, id);
  await app.settled(1);
  // Matches the two tools that need somebody at the screen: asking a question and waiting in the
  // browser.
  const asking = /"name":"AskUserQuestion"|mcp__session__browser_wait_for_user/g;
  const [start, afterWrite] = app.model.turns;
  expect(start?.raw).toContain('Nobody is watching this run');
  expect(start?.raw).not.toMatch(asking);
  // The write to a file in the home folder would normally need an answer. In a run it is blocked
  // at once, and the model gets this as the result of its call.
  expect(lastToolResults(afterWrite!)).toEqual([expect.stringContaining('Ostral blocked Write')]);

  await app.manager.sendMessage(sessionId!, 'What did you find?');
  await app.settled(2);
  // The same session is now led by the user, and both tools are offered again, one match for each.
  expect(app.model.turns.at(-1)?.raw.match(asking)).toHaveLength(2);
});

test('a run whose model call fails is unread, and listed as failed with the reason that its session shows', async () => {
  const { app, service, workspaceId } = await setUp();
  app.model.intercept(() => apiError(400, 'invalid_request_error', 'Refused'));
  const { id } = service.create(workspaceId, HOURLY);
  const { sessionId } = await service.run(workspaceId, id);
  const { errorMessage } = await app.settled(1);
  await eventually(() =>
    expect(service.listRuns(workspaceId, id)).toMatchObject([
      { status: 'failed', sessionId, error: errorMessage },
    ]),
  );
  expect(app.manager.getSessions()).toMatchObject([{ hasUnread: true }]);
});

test('a failed run counts as completed once a retry has brought its result, also after a restart', async () => {
  const { app, service, launch, workspaceId } = await setUp();
  const accept = app.model.intercept(() => apiError(400, 'invalid_request_error', 'Refused'));
  const { id } = service.create(workspaceId, HOURLY);
  const { sessionId } = await service.run(workspaceId, id);
  await eventually(() => expect(service.listRuns(workspaceId, id)).toMatchObject([{ status: 'failed' }]));
  // The retry is to work on a run that only the files still know. The service is launched after
  // the restart, so that it listens to the session manager that is current then.
  await app.restart();
  const restarted = launch();
  // The first retry fails like the run did and must leave its entry as it is. Only the one after
  // accept turns it into a completed run.
  await app.manager.retryLastMessage(sessionId!);
  await app.settled(2);
  expect(restarted.listRuns(workspaceId, id)).toMatchObject([{ status: 'failed' }]);
  accept();
  await app.manager.retryLastMessage(sessionId!);
  await app.settled(3);
  const [run] = restarted.listRuns(workspaceId, id);
  expect(run).toMatchObject({ status: 'completed', sessionId });
  // The old reason has to go along with the status, or the list would show an error for a
  // completed run.
  expect(run?.error).toBeUndefined();
});

test('a run is told when it was due, and what the earlier ones have left', async () => {
  const { app, service, workspaceId, root } = await setUp();
  const { id } = service.create(workspaceId, { ...HOURLY, sessionRetentionCount: 1 });
  const run = async (turn: number) => {
    const { sessionId = '' } = await service.run(workspaceId, id);
    await app.settled(turn);
    await eventually(() => expect(service.listRuns(workspaceId, id)[0]).toMatchObject({ isUnderWay: false }));
    return sessionId;
  };
  const oldest = await run(1);
  app.model.script('Anna waits until noon.');
  const latest = await run(2);
  // The user sends its draft, and nobody replies.
  app.model.script('Nothing new.');
  const card = { cardId: 'card', actionKind: 'email', resolution: 'executed' } as const;
  // The event wakes the agent in the chat of an earlier run, which makes a third turn without a
  // new run. The answers of such turns are not the result of the run.
  await app.manager.dispatchSystemEvent({ ...card, sessionId: latest, wakesAgent: true });
  await app.settled(3);
  app.model.script('Nothing new.');
  const quiet = await run(4);
  const accept = app.model.intercept(() => apiError(400, 'invalid_request_error', 'Refused'));
  // The latest run before the scheduled one has failed, and the one before it had nothing to
  // report. The result worth telling lies further back.
  const failed = await run(5);
  accept();
  await service.tick(at('10:30'));
  await service.tick(at('13:00'));
  await app.settled(6);
  // The first turn of all: a manual run with no earlier one to speak of.
  const byHand = app.model.turns[0]?.raw;
  expect(byHand).not.toContain('The latest result');
  // It would use up a reminder that is to run once.
  expect(byHand).toContain('do not pause');
  const told = app.model.turns.at(-1)?.raw;
  expect(told).not.toContain('do not pause');
  expect(told).toContain('This run was due on Mar 5, 2026');
  // Two reminders can have one name, and the one that is over is to be paused.
  expect(told).toContain(`a run of the automation with the id ${id}.`);
  // The next run is pointed to the folder and the answer of the last run with something to say.
  // The oldest, the quiet and the failed one are left out.
  expect(told).toContain(inRaw(`${getSessionPath(root, latest)}: "Anna waits until noon."`));
  for (const other of [oldest, quiet, failed]) expect(told).not.toContain(other);
});

test('a run is told what the earlier ones have answered, and how the user has gone on in their chats', async () => {
  const { app, service, workspaceId } = await setUp();
  const { id } = service.create(workspaceId, HOURLY);
  // The first reply goes to the run at 11:00, the second to the message that the user then sends
  // in its chat.
  app.model.script('Berg and Huber have not paid.', 'Noted, Berg has paid.');
  await service.tick(at('10:30'));
  await service.tick(at('11:00'));
  await app.settled(1);
  const [completed] = service.listRuns(workspaceId, id);
  await app.manager.sendMessage(completed!.sessionId!, 'Berg has paid');
  await app.settled(2);

  const accept = app.model.intercept(() => apiError(400, 'invalid_request_error', 'Refused'));
  await service.tick(at('12:00'));
  await eventually(() => expect(service.listRuns(workspaceId, id)[0]?.status).toBe('failed'));
  accept();
  // The user sends what it had drafted, which is not all that it was to do.
  app.model.script('It has gone out.');
  const card = { cardId: 'card', actionKind: 'email', resolution: 'executed', wakesAgent: true } as const;
  const sessionId = service.listRuns(workspaceId, id)[0]!.sessionId!;
  await app.manager.dispatchSystemEvent({ ...card, sessionId });
  await app.settled(4);
  app.model.script('Huber is reminded.');
  // The user goes on in the chat of the failed run, and the agent answers there twice. Neither
  // turn is a retry, so the run remains failed for those after it.
  await app.manager.sendMessage(sessionId, 'Now remind Huber');
  await app.settled(5);

  await service.tick(at('13:00'));
  await app.settled(6);
  const told = app.model.turns.at(-1)?.raw;
  const goingOn = (answer: string) => `; the user has gone on in its chat, and was last told "${answer}"`;
  // Both are told at 13:00: that the run at 12:00 has brought no result, and what came of the one
  // at 11:00 together with the last answer in its chat.
  expect(told).toMatch(FAILED_RUN);
  expect(told).toContain(inRaw(`"Berg and Huber have not paid."${goingOn('Noted, Berg has paid.')}`));
});

test('until one is completed, every run is told when the schedule began, also once the user has corrected the prompt', async () => {
  const { app, service, workspaceId } = await setUp();
  const { id } = service.create(workspaceId, HOURLY);
  await service.tick(at('10:30'));
  const accept = app.model.intercept(() => apiError(400, 'invalid_request_error', 'Refused'));
  await service.tick(at('13:00'));
  await app.settled(1);
  accept();
  // The prompt has no part in the schedule, so the store keeps the starting point of 10:30. Both
  // turns below have to name it, with the hour left open for the local time zone.
  service.update(workspaceId, id, { prompt: 'Sum up briefly' });
  await service.tick(at('14:00'));
  await app.settled(2);
  for (const { raw } of [app.model.turns[0]!, app.model.turns.at(-1)!])
    expect(raw).toMatch(/for all that came due after Mar 5, 2026, \d+:30\b/);
  expect(app.model.turns.at(-1)?.raw).toMatch(FAILED_RUN);
});

test('after a night of failures a run is told since when there is no result', async () => {
  // The entries are built by hand and given to the function directly. Hour 0 is completed for
  // 01:00, the fourteen after it have failed, and reverse puts the newest first, as the history
  // does.
  const { service, workspaceId } = await setUp();
  const automation = service.create(workspaceId, HOURLY);
  const runs = Array.from({ length: 15 }, (_, hour) => ({
    id: String(hour),
    automationId: automation.id,
    trigger: 'schedule' as const,
    status: hour === 0 ? ('completed' as const) : ('failed' as const),
    scheduledFor: at('01:00') + hour * 3_600_000,
    dueSince: at('00:00') + hour * 3_600_000,
    startedAt: at('01:00') + hour * 3_600_000,
  })).reverse();
  const [latest, ...history] = runs;
  const [told] = describeEarlierRuns(automation, latest!, history, [], () => '');
  // The latest run knows only that it is due since 14:00. The time told has to be 01:00, that of
  // the last completed run, however many failures lie between.
  expect(told?.content).toContain(`for all that came due after ${inWords(at('01:00'))}. Make up`);
});

test('what the user has stopped is not made up for, unlike a run that ended as earlier ones were archived', async () => {
  const { app, service, workspaceId } = await setUp();
  const { id } = service.create(workspaceId, HOURLY);
  app.model.script(stall(), stall());
  await service.tick(at('10:30'));
  // Both endings leave a failed run behind. They differ in what the user meant: stopping a run
  // says that it is not wanted, archiving does not.
  const endings = [
    (run: string) => app.manager.cancelProcessing(run),
    (run: string) => archiveSession(app.manager.context, run),
  ];
  for (const [index, end] of endings.entries()) {
    await service.tick(at(`${13 + index}:00`));
    await eventually(() => expect(app.model.turns).toHaveLength(index + 1));
    await end(service.listRuns(workspaceId, id)[0]!.sessionId!);
    await eventually(() => expect(service.listRuns(workspaceId, id)[0]?.status).toBe('failed'));
  }
  await service.tick(at('15:00'));
  await app.settled(3);
  const told = app.model.turns.at(-1)?.raw;
  // The run at 15:00 is told of 14:00, which was archived, and not of 13:00, which the user had
  // stopped.
  expect(told).toContain(`It was due on ${inWords(at('14:00'))}`);
});

test('what came due while the automation was paused is not made up for', async () => {
  const { app, service, workspaceId } = await setUp();
  const { id } = service.create(workspaceId, HOURLY);
  await service.tick(at('10:30'));
  await service.tick(at('11:00'));
  await app.settled(1);
  // Only Date is faked, so that real timers go on working. Resuming stores the time of the change
  // as the new starting point, which is 18:30 here and not the real time of the test.
  vi.useFakeTimers({ toFake: ['Date'], now: at('18:30') });
  for (const enabled of [false, true]) service.update(workspaceId, id, { enabled });
  vi.useRealTimers();
  await service.tick(at('20:00'));
  await app.settled(2);
  // The run at 20:00 covers what came due after 18:30, so 19:00 and 20:00. The hours from 12:00 to
  // 18:00 fell into the pause and are not mentioned.
  expect(app.model.turns.at(-1)?.raw).toMatch(
    /This run was due on [^.]+, for all that came due after Mar 5, 2026, \d+:30\b/,
  );
});

test('a run that is still at work does not count as missed for the next one, but does once it has failed', async () => {
  const { app, service, workspaceId } = await setUp();
  const { id } = service.create(workspaceId, HOURLY);
  await service.tick(at('10:30'));
  app.model.script(stall());
  await service.tick(at('11:00'));
  await eventually(() => expect(app.model.turns).toHaveLength(1));
  await service.tick(at('12:00'));
  await app.settled(1);
  // At 12:00 the run from 11:00 is still waiting for the model. It has not failed, so there is
  // nothing yet to make up for.
  expect(app.model.turns[1]?.raw).not.toMatch(FAILED_RUN);

  // The history has the newest run first, so index 1 is the one from 11:00. Archiving its session
  // ends it, and the next run hears of the failure.
  await archiveSession(app.manager.context, service.listRuns(workspaceId, id)[1]!.sessionId!);
  await eventually(() => expect(service.listRuns(workspaceId, id)[1]?.status).toBe('failed'));
  await service.run(workspaceId, id, at('12:10'));
  await app.settled(3);
  expect(app.model.turns[2]?.raw).toMatch(FAILED_RUN);
});

test('a run that was stopped, or cut off by a quit, is listed as failed', async () => {
  const { app, service, launch, workspaceId } = await setUp();
  app.model.script(stall(), stall());
  const { id } = service.create(workspaceId, HOURLY);
  const { sessionId } = await service.run(workspaceId, id);
  await eventually(() => expect(app.model.turns).toHaveLength(1));
  const tools = await connectToolServer(service.createMcpServer({ id: 'chat', workspace: app.workspace }));
  // For the agent, too, a run under way has a status and a time, although the latter comes from a
  // run that has not ended.
  expect((await tools.call('list_automations')).text).toMatch(/"lastRun":{"status":"running","at":"2[\d-]+T/);
  // Pressed again, "Run now" starts no second one.
  expect(await service.run(workspaceId, id)).toMatchObject({ sessionId });
  await app.manager.cancelProcessing(sessionId!);
  await eventually(() => expect(service.listRuns(workspaceId, id)[0]?.status).toBe('failed'));
  await service.run(workspaceId, id);
  await eventually(() => expect(app.model.turns).toHaveLength(2));
  // The second run is cut off by the restart and nobody is left to record its end. A newly
  // launched service has to list it as failed all the same, with a reason that differs from a stop
  // by the user.
  await app.restart();
  expect(launch().listRuns(workspaceId, id)).toMatchObject([
    { status: 'failed', error: 'Ostral was closed before the agent had finished.' },
    { status: 'failed', error: 'The agent was stopped before it had finished.' },
  ]);
});

test('the agent saves or enables a frequent schedule only with the confirmation', async () => {
  const { app, service, changes, root } = await setUp();
  const tools = await connectToolServer(service.createMcpServer({ id: 'chat', workspace: app.workspace }));
  const call = async (name: string, args?: Record<string, unknown>) =>
    JSON.parse((await tools.call(name, args)).text);
  const hourly = { name: 'Digest', prompt: 'Sum up', cron: '0 * * * *' };

  expect(await call('create_automation', hourly)).toMatchObject({
    type: 'automation_schedule_confirmation_required',
    warning: { code: 'high-frequency' },
    proposedAutomation: { enabled: true, model: 'claude-sonnet-4-6' },
  });
  // The question alone must not leave a trace: not even the file exists.
  expect(existsSync(join(root, 'automations.json'))).toBe(false);

  const paused = { ...hourly, enabled: false, allow_frequent_schedule: true };
  const { automation, nextRuns } = await call('create_automation', paused);
  // A paused automation has no next runs, even though its schedule was confirmed.
  expect(nextRuns).toEqual([]);
  const { id } = automation;
  // A new prompt goes through without a question. Enabling does not, although the same cron was
  // confirmed at the creation, and no switch is announced until it is confirmed as well.
  expect(await call('update_automation', { id, prompt: 'Briefly' })).toMatchObject({ type: 'automation' });
  expect(await call('update_automation', { id, enabled: true })).toMatchObject({ action: 'update' });
  expect(changes).toEqual([]);
  await call('update_automation', { id, enabled: true, allow_frequent_schedule: true });
  expect(changes).toMatchObject([{ automationId: id, enabled: true, source: 'agent' }]);

  expect(await call('list_automations', { enabled_only: true })).toMatchObject({
    count: 1,
    automations: [{ lastRun: null }],
  });
  expect(await call('delete_automation', { id })).toEqual({ type: 'automation_deleted', id, name: 'Digest' });
  expect(await tools.call('delete_automation', { id })).toEqual({
    isError: true,
    text: `No automation with ID '${id}' found.`,
  });
});

test('the agent creates an automation that runs, and one unreadable schedule hides nothing else', async () => {
  const { app, service, root } = await setUp();
  const tools = await connectToolServer(service.createMcpServer({ id: 'chat', workspace: app.workspace }));
  const call = async (name: string, args?: Record<string, unknown>) =>
    JSON.parse((await tools.call(name, args)).text);
  const weekly = { name: 'Report', prompt: 'Write it', cron: '0 16 * * 5' };
  const { automation, nextRuns, condition } = await call('create_automation', weekly);
  expect(automation.enabled).toBe(true);
  // Once a week is not frequent, so no confirmation is needed, and enabled is true by default for
  // the agent, unlike for the form.
  expect(nextRuns).toHaveLength(3);
  expect(condition).toContain('only while Ostral is open');

  const broken = {
    ...HOURLY,
    id: 'broken',
    name: 'Old',
    cron: 'H 9 * * *',
    workingDirectory: '/clients/huber',
  };
  // Written to the file directly, since the store would refuse such a cron. The list has to report
  // the problem in that entry and describe the other as usual.
  writeFiles(root, { 'automations.json': JSON.stringify({ automations: [broken, automation] }) });
  expect(await call('list_automations')).toMatchObject({
    automations: [
      { scheduleProblem: 'Cron expression must not contain "H"', workingDirectory: '/clients/huber' },
      { humanSchedule: expect.stringContaining('only on Friday') },
    ],
  });
  // An unreadable schedule can still be switched off: pausing asks for no confirmation and has no
  // next runs to work out.
  expect(await call('update_automation', { id: 'broken', enabled: false })).toMatchObject({ nextRuns: [] });
});

test('the agent hears when the runs are on another connection than its chat', async () => {
  const { app, service } = await setUp();
  // A copy of the existing connection with its own slug and name, so that only these can make the
  // difference.
  addLlmConnection({ ...getLlmConnections()[0]!, slug: 'own', name: 'Our gateway' });
  const noteFrom = async (slug: string) => {
    const chat = {
      id: 'chat',
      workspace: app.workspace,
      connectionBinding: { kind: 'bound', slug },
    } as const;
    const tools = await connectToolServer(service.createMcpServer(chat));
    return JSON.parse((await tools.call('create_automation', { ...HOURLY, cron: '0 9 * * 1' })).text).note;
  };
  // A chat that is bound to the default connection explicitly hears nothing, just like one without
  // a choice.
  expect(await noteFrom(getDefaultLlmConnection()!)).toBeUndefined();
  expect(await noteFrom('own')).toContain('not "Our gateway"');
});

test('an agent changes or deletes an automation only after it has read what the user made of it', async () => {
  const { app, service, workspaceId } = await setUp();
  const tools = await connectToolServer(service.createMcpServer({ id: 'chat', workspace: app.workspace }));
  const call = async (name: string, args: object) => (await tools.call(name, { ...args })).text;
  const weekly = { name: 'Orders', prompt: 'Confirm new orders', cron: '0 16 * * 5' };
  const { id } = JSON.parse(await call('create_automation', weekly)).automation;
  const update = (prompt: string) => call('update_automation', { id, prompt });
  // The agent may change the automation twice in a row, because the answer to its own creation has
  // shown it the current state.
  expect(await update('Confirm all orders')).toContain('"prompt":"Confirm all orders"');

  const own = 'Confirm all orders, but never write to Igor';
  service.update(workspaceId, id, { prompt: own });
  // The name does not touch what the user has changed, so it goes through. The answer carries the
  // new prompt, which the agent now knows.
  expect(await call('update_automation', { id, name: 'All orders' })).toContain(own);
  service.update(workspaceId, id, { prompt: `${own} or Ivo` });
  // The prompt has changed again since, and now the agent wants to replace it. It gets the current
  // text and nothing is written; the repeated call further down succeeds, as the agent has read it
  // by then.
  expect(await update('Confirm all orders with the address')).toContain(`${own} or Ivo`);
  expect(service.get(workspaceId, id).prompt).toBe(`${own} or Ivo`);
  expect(await update('Confirm all')).toContain('"prompt":"Confirm all"');

  service.update(workspaceId, id, { cron: '0 8 * * 5' });
  // One field in conflict holds up the whole change: the cron is the user's, and the name sent
  // along with it is not saved either.
  expect(await call('update_automation', { id, name: 'Orders', cron: weekly.cron })).toContain('"0 8 * * 5"');
  expect(service.get(workspaceId, id)).toMatchObject({ name: 'All orders', cron: '0 8 * * 5' });
  service.update(workspaceId, id, { name: 'Orders on Friday' });
  // A deletion touches everything, so even a new name is enough to refuse it once. The second call
  // has seen that name.
  expect(await call('delete_automation', { id })).toContain('Orders on Friday');
  expect(await call('delete_automation', { id })).toContain('automation_deleted');
});

// Last, because readiness is process-wide and stays unsettled for two minutes.
test('nothing runs or is saved just after a wake', async () => {
  const { service, workspaceId, root } = await setUp();
  const power = new EventEmitter();
  // The tracking hangs its listeners on this emitter, and they are taken off again when the test
  // is over.
  onTestFinished(() => void power.removeAllListeners());
  installSystemWakeTracking(power);
  const { id } = service.create(workspaceId, HOURLY);
  const readState = () => readFileSync(join(root, 'automation-scheduler-state.json'), 'utf8');
  const state = readState();
  power.emit('resume');
  // Two things must hold: the due slot does not run, and the scheduler state stays byte for byte
  // the same. Were the time saved as evaluated, the slot would be lost for good.
  await service.tick(at('10:00'));
  expect(service.listRuns(workspaceId, id)).toEqual([]);
  expect(readState()).toBe(state);
});
