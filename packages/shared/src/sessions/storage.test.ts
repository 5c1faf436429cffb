/*
 * Tests the life of stored sessions on real temporary folders: ids, creation, listing, patching,
 * queued writes, deletion and recovery. Most cases write sidecars or files, run one operation and
 * then read the disk again, so they check what would survive a restart. The queue tests depend on
 * the order of calls, and a promise left without `await` there is what makes two writes overlap.
 * The retention tests touch no files: they pass plain records to a planner and compare the ranks
 * it gives.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { needs } from '@ostral/testkit/needs';
import { tempDir } from '@ostral/testkit/temp-dir';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { createSession } from './create-session';
import { setAsideDamagedSidecars } from './damaged-sidecars';
import { writeRecords } from './entries.fixture';
import { planGeneratedSessionJanitor } from './generated-session-retention';
import { computeOrphanedSessionRecoveryPlan } from './orphan-recovery';
import { SessionPersistenceQueue, sessionPersistenceQueue } from './persistence-queue';
import { generateUniqueSessionId, validateSessionId } from './session-id';
import {
  ensureSessionDir,
  getOpenedAttachmentsPath,
  getSessionPath,
  getSessionPlansPath,
  ostralSidecarPath,
} from './session-paths';
import { type OstralSidecar, readOstralSidecar, writeOstralSidecar } from './sidecar';
import {
  deleteSession,
  getOrCreateLatestSession,
  hasFileChangedSince,
  listSessions,
  listSessionsInSteps,
  updateSessionMetadata,
} from './storage';
import { ADJECTIVES, NOUNS } from './word-lists';

/**
 * Has no dates, so a listing takes them from the folder unless a test adds its own.
 */
const sidecarOf = (sessionId: string, customTitle?: string): OstralSidecar => ({
  sidecarVersion: 1,
  sessionId,
  customTitle,
});

describe('ids', () => {
  test('are the date and two words from lists of plain words', () => {
    // Months count from 0 in `Date`, so `(2031, 0, 1)` is 1 January and gives `310101`.
    expect(generateUniqueSessionId([], new Date(2031, 0, 1))).toMatch(/^310101-[a-z]+-[a-z]+$/);
    expect([new Set(ADJECTIVES).size, new Set(NOUNS).size]).toEqual([100, 220]);
    expect([...ADJECTIVES, ...NOUNS].filter((word) => !/^[a-z]{3,9}$/.test(word))).toEqual([]);
    // All 100 × 220 = 22,000 pairs are taken, so whichever is drawn, the bare id is refused and
    // `-2` is the first free one.
    const everyPair = ADJECTIVES.flatMap((adjective) => NOUNS.map((noun) => `310101-${adjective}-${noun}`));
    expect(generateUniqueSessionId(everyPair, new Date(2031, 0, 1))).toMatch(/-2$/);
  });

  test.each([
    ['', 'required'],
    [7, 'required'],
    ['../x', 'path traversal'],
    ['a.b', 'format'],
    ['é', 'format'],
  ])('refuses %j from outside', (id, message) => expect(() => validateSessionId(id)).toThrow(message));

  // The last path segment of each id is empty, `.` or `..`; `a/..` gives `..`. `getSessionPath`
  // throws for these while the first path is being built, and `deleteSession` turns that into
  // false before anything is removed.
  test.each(['', '.', '..', 'a/..'])('deletes nothing for the id %j', async (id) => {
    const root = tempDir();
    await createSession(root);
    expect(await deleteSession(root, id)).toBe(false);
    expect(listSessions(root)).toHaveLength(1);
  });

  test('nothing is deleted while a program has a document open that belongs to it', async () => {
    needs('folders that are locked while a process works in them');
    const root = tempDir();
    const { id } = await createSession(root);
    const opened = getOpenedAttachmentsPath(root, id);
    mkdirSync(opened, { recursive: true });
    // The child works inside the opened folder and stays alive through its interval. Its empty
    // line of output shows that it is running, so the deletion below cannot come before the folder
    // is in use.
    const program = spawn(process.execPath, ['-e', 'console.log(); setInterval(() => {}, 1000)'], {
      cwd: opened,
    });
    await once(program.stdout, 'data');
    expect(await deleteSession(root, id)).toBe(false);
    // The opened attachments are deleted before the session folder, so a failure there leaves the
    // session whole and listed.
    expect(listSessions(root)).toHaveLength(1);

    program.kill();
    expect(await deleteSession(root, id)).toBe(true);
    expect(existsSync(opened)).toBe(false);
  });
});

describe('storage', () => {
  // `resolve` makes the paths absolute in the platform's own form, with a drive letter on Windows,
  // so that they can be compared with the stored ones.
  const [usual, chosen] = [resolve('/default'), resolve('/chosen')];
  test.each([
    [undefined, usual],
    ['user_default', usual],
    [chosen, chosen],
    ['none', undefined],
  ])('a session asked to work in %j works in %j', async (workingDirectory, expected) => {
    const root = tempDir();
    const { id } = await createSession(root, {
      workingDirectory,
      workspaceDefaultWorkingDirectory: usual,
    });
    // With `none` there is no working directory, and `sdkCwd` falls back to the session's own
    // folder.
    expect(listSessions(root)).toMatchObject([
      { workingDirectory: expected, sdkCwd: expected ?? getSessionPath(root, id) },
    ]);
  });

  test('lists readable sessions, last used first, and opens the latest that is not archived', async () => {
    const root = tempDir();
    writeOstralSidecar(root, 'old', { ...sidecarOf('old'), lastUsedAt: 5 });
    writeOstralSidecar(root, 'new', { ...sidecarOf('new'), lastUsedAt: 9, isArchived: true });
    writeRecords(ostralSidecarPath(root, 'broken'), []);
    // Only names ending in `.md` count as plans, so these two files give a `planCount` of 1.
    for (const name of ['a.md', 'b.txt']) writeFileSync(join(getSessionPlansPath(root, 'old'), name), '');
    expect(listSessions(root).map(({ id, planCount }) => [id, planCount])).toEqual([
      ['new', undefined],
      ['old', 1],
    ]);
    // `new` was used later, at 9 against 5, but it is archived and therefore passed over.
    expect((await getOrCreateLatestSession(root)).id).toBe('old');
  });

  test('a patch builds on the sidecar that still waits in the queue', async () => {
    const root = tempDir();
    const { id } = await createSession(root);
    // This title exists only in the queue, not in the file that `createSession` wrote. Finding it
    // on disk afterwards proves that the patch started from the waiting sidecar.
    const sidecar = { ...sidecarOf(id, 'Queued'), label: 'x' };
    sessionPersistenceQueue.enqueue({ sessionId: id, workspaceRootPath: root, sidecar });
    // The two undefined values act differently: `name` leaves the title `Queued` as it was, while
    // `label` removes `x`.
    await updateSessionMetadata(root, id, { name: undefined, label: undefined, hasUnread: true });
    expect(readOstralSidecar(root, id)).toEqual({ ...sidecarOf(id, 'Queued'), hasUnread: true });
  });
});

describe('the persistence queue', () => {
  const payload = (workspaceRootPath: string, title: string) => ({
    sessionId: 's',
    workspaceRootPath,
    sidecar: sidecarOf('s', title),
  });
  // Reads the file and not the queue, so it shows only what has really been written.
  const titleIn = (root: string) => readOstralSidecar(root, 's')?.customTitle;

  test('writes by itself, and keeps equal ids of two workspaces apart', async () => {
    const [queue, a, b] = [new SessionPersistenceQueue(1), tempDir(), tempDir()];
    // The second payload for `a` replaces the first, and `b` uses the same session id under
    // another root. A queue keyed by id alone would lose one of the two.
    for (const it of [payload(a, 'first'), payload(a, 'A'), payload(b, 'B')]) queue.enqueue(it);
    await expect.poll(() => [titleIn(a), titleIn(b)]).toEqual(['A', 'B']);
  });

  test('flushes that overlap a write end with the newest sidecar', async () => {
    const [queue, root] = [new SessionPersistenceQueue(), tempDir()];
    // Not awaited, so that the next sidecar is queued while this write is still unfinished.
    const first = queue.writeNow(payload(root, 'one'));
    queue.enqueue(payload(root, 'two'));
    // The race ends with the faster of the two flushes, so that one must already have put `two` on
    // disk.
    await Promise.race([queue.flush('s'), queue.flushAll()]);
    expect(titleIn(root)).toBe('two');
    await first;
  });

  test('a flush waits for what there was, and not for what changes meanwhile', async () => {
    const [queue, root] = [new SessionPersistenceQueue(), tempDir()];
    void queue.writeNow(payload(root, 'one'));
    // Called before `two` is queued, so it answers only for `one`. The later sidecar stays in the
    // queue until `flushAll`.
    const flushed = queue.flush('s');
    queue.enqueue(payload(root, 'two'));
    await flushed;
    expect(titleIn(root)).toBe('one');
    await queue.flushAll();
    expect(titleIn(root)).toBe('two');
  });

  test('a failed write is reported, keeps the old file and is made good by the next flush', async () => {
    // The failures below are reported through `console.error`; the mock keeps these expected
    // messages out of the test output.
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const [queue, root] = [new SessionPersistenceQueue(), tempDir()];
    await queue.writeNow(payload(root, 'old'));
    // A folder under the temporary file's name makes the write fail before the real file is
    // replaced, which is why `old` can still be read.
    const obstacle = `${ostralSidecarPath(root, 's')}.tmp`;
    mkdirSync(obstacle);
    await expect(queue.writeNow(payload(root, 'new'))).rejects.toThrow();
    // Resolves although the obstacle is still there. The unwritten sidecar must stay queued, or
    // the last flush would have nothing to write.
    await queue.flush('s');
    expect(titleIn(root)).toBe('old');
    rmSync(obstacle, { recursive: true });
    await queue.flushAll();
    expect(titleIn(root)).toBe('new');
  });

  test('cancelling waits for the running write and drops the next', async () => {
    const [queue, root] = [new SessionPersistenceQueue(), tempDir()];
    void queue.writeNow(payload(root, 'running'));
    queue.enqueue(payload(root, 'dropped'));
    await queue.cancelAndWait('s');
    // The write that had begun is complete on disk, and nothing is left waiting that could
    // recreate the folder after a deletion.
    expect([titleIn(root), queue.peek('s', root)]).toEqual(['running', undefined]);
  });
});

test('a folder that cannot be looked through counts as changed, and one that is gone does not', async () => {
  needs('files that are closed to their owner');
  const folder = join(tempDir(), 'run');
  // The folder does not exist yet: reading it fails, and `existsSync` then says false.
  expect(await hasFileChangedSince(folder, 0)).toBe(false);
  const closed = join(folder, 'closed');
  mkdirSync(closed, { recursive: true });
  // The time lies a second ahead, so the new subfolder is no change. The true further down can
  // then come only from the folder that cannot be read.
  expect(await hasFileChangedSince(folder, Date.now() + 1000)).toBe(false);
  chmodSync(closed, 0);
  // Registered at once so that the permissions return even if the check fails; otherwise the
  // temporary folder could not be cleared.
  onTestFinished(() => chmodSync(closed, 0o700));
  expect(await hasFileChangedSince(folder, Date.now() + 1000)).toBe(true);
});

test('what was written in the very millisecond of a time has not changed since', async () => {
  const folder = tempDir();
  const file = join(folder, 'a.txt');
  writeFileSync(file, '');
  // `ctimeMs` can have a fraction. Both sides are cut to whole milliseconds and compared with `>`,
  // so an equal time is no change and one millisecond earlier is.
  const written = Math.trunc(statSync(file).ctimeMs);
  expect(await hasFileChangedSince(folder, written)).toBe(false);
  expect(await hasFileChangedSince(folder, written - 1)).toBe(true);
});

test('plans the deletion of all but the latest generated sessions', () => {
  // Matches the rule as it stands. The entries `visible`, `run` and `running` each alter one
  // trait, and none of them is deleted or takes up a rank.
  const heartbeat = (id: string, createdAt: number) => ({
    id,
    createdAt,
    workspaceId: 'w',
    hidden: true,
    label: 'heartbeat',
  });
  const { deletions } = planGeneratedSessionJanitor({
    rules: [{ source: 'heartbeat', label: 'heartbeat', keepLatest: 1 }],
    sessions: [
      heartbeat('a', 5),
      heartbeat('b', 5),
      heartbeat('c', 4),
      { ...heartbeat('report', 3), description: 'All quiet.' },
      { ...heartbeat('older report', 2), description: 'All quiet.' },
      { ...heartbeat('quiet', 4.5), description: 'Nothing new.' },
      { ...heartbeat('running', 6), runtime: { sessionState: 'running' } },
      { ...heartbeat('visible', 1), hidden: false },
      { ...heartbeat('run', 1), triggeredBy: { automationId: 'x' } },
    ],
  });
  // Sessions with a report are ranked apart from those with nothing to say. The quiet ones run
  // `b`, `a`, `quiet` (4.5), `c`, and the reports run `report`, `older report`. With `keepLatest:
  // 1`, rank 1 of each stays.
  expect(deletions.map(({ sessionId, rank }) => [sessionId, rank])).toEqual([
    ['a', 2],
    ['quiet', 3],
    ['c', 4],
    ['older report', 2],
  ]);
});

test.each([
  ['nobody reads', { hasUnread: true }],
  ['is archived', { isArchived: true, hasUnread: false }],
])('an automation that %s keeps its answers, but not without end', (_case, state) => {
  // `createdAt` falls as the index grows, so `run-0` is the newest and `run-509` has rank 510.
  const runs = Array.from({ length: 510 }, (_, index) => ({
    id: `run-${index}`,
    workspaceId: 'w',
    createdAt: -index,
    triggeredBy: { automationId: 'hourly' },
    ...state,
  }));
  const planFor = (description?: string) =>
    planGeneratedSessionJanitor({
      rules: [{ source: 'automation', workspaceId: 'w', automationId: 'hourly', keepLatest: 5 }],
      sessions: runs.map((run) => ({ ...run, description })),
    }).deletions.map(({ rank }) => rank);
  // Runs with an answer are kept up to rank 500 despite `keepLatest: 5`, so 10 of the 510 go.
  // Without a description the rule's 5 applies, and 505 go.
  expect(planFor('Three orders came in.')).toEqual([501, 502, 503, 504, 505, 506, 507, 508, 509, 510]);
  expect(planFor()).toHaveLength(505);
});

test('plans the recovery of sessions in unlisted workspace folders', () => {
  const parent = tempDir();
  const [active, lost] = [join(parent, 'active'), join(parent, 'lost')];
  for (const [root, id] of [
    [active, 'both'],
    [lost, 'both'],
    [lost, 'only'],
  ] as const)
    writeOstralSidecar(root, id, sidecarOf(id));
  // A folder without a sidecar is no session to recover, so `empty` must appear in neither list
  // below.
  ensureSessionDir(lost, 'empty');
  expect(
    computeOrphanedSessionRecoveryPlan(parent, [{ id: 'w', rootPath: `${active}/` }], 'w'),
  ).toMatchObject({
    recoveries: [{ sessionId: 'only' }],
    skippedDuplicates: [{ sessionId: 'both' }],
    orphanedWorkspacePaths: [lost],
  });
});

test('a listing in steps gives the same sessions in the same order', async () => {
  const root = tempDir();
  // At 25 folders a step, 60 take three steps of 25, 25 and 10, so the pauses and a short last
  // step are both covered. The distinct `lastUsedAt` values leave only one right order.
  for (let index = 0; index < 60; index++) {
    ensureSessionDir(root, `s${index}`);
    writeFileSync(
      ostralSidecarPath(root, `s${index}`),
      JSON.stringify({ ...sidecarOf(`s${index}`), lastUsedAt: index }),
    );
  }
  const sessions = await listSessionsInSteps(root);
  expect(sessions).toHaveLength(60);
  expect(sessions).toEqual(listSessions(root));
});

test('a damaged sidecar is set aside and reported once, and no other is touched', () => {
  const root = tempDir();
  for (const id of ['cut', 'loaded', 'bare']) ensureSessionDir(root, id);
  // Cut off inside a string, so neither file parses as JSON.
  for (const id of ['cut', 'loaded']) writeFileSync(ostralSidecarPath(root, id), `{"sessionId": "${id}`);
  writeOstralSidecar(root, 'whole', sidecarOf('whole'));
  // A folder in the sidecar's place cannot be read as a file at all, which is not the same as
  // damaged content, and it must stay where it is.
  mkdirSync(ostralSidecarPath(root, 'unopenable'), { recursive: true });

  // The callback marks `loaded` as a session to leave alone, though its file is as damaged as that
  // of `cut`.
  const sweep = () => setAsideDamagedSidecars(root, (id) => id === 'loaded');
  expect(sweep().map((path) => readFileSync(path, 'utf8'))).toEqual(['{"sessionId": "cut']);
  // The first sweep moved the damaged file away, so the second has nothing to report.
  expect(sweep()).toEqual([]);
});
