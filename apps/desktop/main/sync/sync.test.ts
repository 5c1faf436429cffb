/*
 * Exercises the sync modules together, mostly against a signed-in test account, with hand-written
 * fetches where a backend has to be offline, slow or broken. The tests wrap the fetch function to
 * inject failures at a chosen moment. Several move the clock, and memory files are written to the
 * directory the code itself reads, so the order of steps within a test matters.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { hashContent } from '@ostral/shared/prompts/default-memories';
import { tempDir } from '@ostral/testkit/temp-dir';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { startSignedInAccount } from '../auth/account.fixture';
import type { BackendFetch } from '../backend/backend-fetch';
import { collectUploads } from './collect-uploads';
import { createMigrationUploader } from './migration-uploader';
import { createSyncToWebRpcs } from './sync-to-web-rpc';
import { createTeamMemoryRpcs } from './team-memory-rpc';
import { TeamMemorySync } from './team-memory-sync';
import { WritingStyleSync } from './writing-style-sync';

const NOTHING_TO_UPLOAD = { workspaces: () => [], loadAutomations: () => [] };

// Some tests set the time or fake the timers, which would otherwise carry over into the next one.
afterEach(() => void vi.useRealTimers());

/**
 * Names may contain folders, as in 'notes/SKILL.md', so the parent of each file is created first.
 */
function writeFiles(dir: string, files: Record<string, string>): void {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(dir, name)), { recursive: true });
    writeFileSync(join(dir, name), text);
  }
}

test("another client's team memory appears and vanishes, whatever this computer's clock says", async () => {
  const { backend, backendFetch } = await startSignedInAccount();
  const onChange = vi.fn();
  // Cuts off only the first client; the second uses the plain fetch and stays online.
  let isOffline = false;
  const sync = new TeamMemorySync(async (...request) => {
    if (isOffline) throw new Error('offline');
    return backendFetch(...request);
  }, onChange);
  onTestFinished(() => sync.stop());
  await sync.start(backend.account.orgId);
  const other = new TeamMemorySync(backendFetch, vi.fn());
  onTestFinished(() => other.stop());
  await other.start(backend.account.orgId);
  const rpcs = createTeamMemoryRpcs({ teamMemorySync: other });
  // Moves the clock on by a minute before syncing. The plain sync just after the start leaves the
  // list empty, while the one a minute later brings the new memory.
  const focusLater = () => {
    vi.setSystemTime(Date.now() + 60_000);
    return sync.sync();
  };

  // With the clock set back five seconds, the write carries an earlier local time than the start
  // did, and must still be noticed.
  vi.setSystemTime(Date.now() - 5000);
  // The slash and the space in the slug have to survive the trip through a request path.
  await rpcs['teamMemory.write']({ slug: 'a/b c', name: 'Plan', content: 'Ship' });
  await sync.sync();
  expect(sync.list()).toEqual([]);
  await focusLater();
  expect(sync.read('a/b c')).toMatchObject({ content: 'Ship', description: null });
  await rpcs['teamMemory.write']({ slug: 'a/b c', name: 'Plan', content: 'Ship it' });
  const read = createTeamMemoryRpcs({ teamMemorySync: sync })['teamMemory.read'];
  // Without `latest`, the read answers from what this client already holds, which is still the
  // text before the edit.
  expect(await read({ slug: 'a/b c' })).toMatchObject({ data: { content: 'Ship' } });
  isOffline = true;
  // When the newest version is asked for and cannot be fetched, the call must fail and not pass
  // off the held copy as current.
  await expect(read({ slug: 'a/b c', latest: true })).rejects.toThrow('latest version');
  isOffline = false;
  const listed = await createTeamMemoryRpcs({ teamMemorySync: sync })['teamMemory.list']({ latest: true });
  expect(listed).toMatchObject({ data: { memories: [{ content: 'Ship it' }] } });
  expect(await read({ slug: 'a/b c', latest: true })).toMatchObject({ data: { content: 'Ship it' } });
  await rpcs['teamMemory.delete']({ slug: 'a/b c' });
  await focusLater();
  await focusLater();
  expect(sync.list()).toEqual([]);
  // The count is exact, so a pass that reports a change once too often fails the test.
  expect(onChange).toHaveBeenCalledTimes(4);
});

test('a slow fetch of team memories undoes nothing that was saved or deleted meanwhile', async () => {
  const { backend, backendFetch } = await startSignedInAccount();
  let meanwhile = async () => {};
  const sync = new TeamMemorySync(async (path, request) => {
    const reply = await backendFetch(path, request);
    // Runs after the backend has answered but before the client sees the reply, so the reply is
    // already out of date when it arrives. A request without a method is a GET.
    if (!request?.method || request.method === 'GET') await meanwhile();
    return reply;
  }, vi.fn());
  onTestFinished(() => sync.stop());
  await sync.start(backend.account.orgId);
  const save = (slug: string, content: string) =>
    sync.write(slug, { name: slug, description: null, type: null, content });
  await save('plan', 'Ship');
  await save('old', 'Gone');

  meanwhile = async () => {
    // Disarms itself first, so that the changes are made once even if another GET follows.
    meanwhile = async () => {};
    await save('plan', 'Ship it');
    await sync.delete('old');
  };
  await sync.refresh();
  // The delayed reply still holds 'Ship' and the old entry, yet the newer text and the deletion
  // must win.
  expect(sync.list()).toMatchObject([{ content: 'Ship it' }]);
});

test('team memory backs off from a backend that is not up yet, and gives up on one that refuses', async () => {
  vi.useFakeTimers({ now: 0 });
  const minutes: number[] = [];
  const sync = new TeamMemorySync(async () => {
    minutes.push(Date.now() / 60_000);
    // The first four calls fail as if offline, and the fifth gets a proper refusal.
    if (minutes.length < 5) throw new Error('offline');
    return Response.json({ ok: false, error: { code: 'forbidden', message: '' } });
  }, vi.fn());
  await sync.start('org');
  await vi.advanceTimersByTimeAsync(300 * 60_000);
  // The waits are 5, 10, 20 and 30 minutes: doubling, but held at 30 where 40 would come next.
  // After the refusal at minute 65 there are no more calls, although the clock runs on to minute
  // 300.
  expect(minutes).toEqual([0, 5, 15, 35, 65]);
});

test('legacy writing styles are seeded by the first file that names a platform, and never again', async () => {
  const { backend, backendFetch } = await startSignedInAccount();
  const profile = (source: string, body: string) =>
    `---\nType: Style-Profile\nsource: ${source}\n---\n${body}\n`;
  // 'a.md' comes first by name though it is written second, so gmail gets 'Brief'. 'gmail-2' is
  // reduced to gmail and 'fax' is no known platform. 'b.md' is left with slack, its 5000
  // characters cut to 4096.
  writeFiles(getMemoryDir(), {
    'b.md': profile('slack, gmail', 'x'.repeat(5000)),
    'a.md': profile('gmail-2, fax', 'Brief'),
  });
  const sync = new WritingStyleSync(backendFetch, () => ['unknown', backend.workspaceId]);
  await sync.start();
  sync.stop();
  expect(sync.stylesFor(backend.workspaceId)).toEqual([]);

  // The file changes after the seeding. The styles read back below still say 'Brief', so it was
  // not seeded again.
  writeFiles(getMemoryDir(), { 'a.md': profile('gmail', 'Changed') });
  await sync.sync();
  expect(sync.stylesFor(backend.workspaceId)).toEqual([
    { platform: 'gmail', content: 'Brief' },
    { platform: 'slack', content: 'x'.repeat(4096) },
  ]);
});

test("only the user's own skills, memory and automations are collected", () => {
  const rootPath = tempDir();
  const skill = (extra = '') => `---\nname: N\ndescription: D\n${extra}---\nBody`;
  // The three share a body. 'get-started' differs from 'notes' only by its slug, which is enough
  // to exclude it, and 'hidden' is excluded by its front matter.
  writeFiles(join(rootPath, 'skills'), {
    'notes/SKILL.md': skill(),
    'get-started/SKILL.md': skill(),
    'hidden/SKILL.md': skill('user-invocable: false\n'),
  });
  // Both default files still match this hash, so only the `userOwned` flag lets 'owned.md'
  // through. The heartbeat file is dropped for its name.
  const hash = hashContent('Default');
  writeFiles(getMemoryDir(), {
    '.seeded-defaults': JSON.stringify({ slugs: { seeded: { hash }, owned: { hash, userOwned: true } } }),
    'seeded.md': 'Default',
    'owned.md': 'Default',
    'heartbeat-log.md': '---\nname: log\n---\nLog',
  });
  const automation = {
    id: 'a',
    name: 'A',
    prompt: 'P',
    cron: '0 9 * * *',
    timezone: ' ',
    enabled: true,
    updatedAt: 1,
  };
  const workspace = { name: 'Home', rootPath };
  // Arrays must match in length here, so an extra skill, document or automation fails the test.
  // The copy with an empty cron is dropped, and the blank timezone has to be replaced by a real
  // one.
  expect(
    collectUploads({
      workspaces: () => [workspace],
      loadAutomations: () => [automation, { ...automation, cron: '' }],
    }),
  ).toMatchObject({
    skills: [{ sourceSlug: 'notes', sourceWorkspace: 'Home' }],
    documents: [{ path: '/owned.md' }],
    automations: [{ legacyAutomationId: 'a', timezone: expect.stringMatching(/\S/) }],
  });
});

test('Sync to Web is unavailable on the local backend', async () => {
  const { backendFetch } = await startSignedInAccount();
  const migrationUploader = createMigrationUploader(backendFetch, NOTHING_TO_UPLOAD);
  const rpcs = createSyncToWebRpcs({ backendFetch, migrationUploader });
  expect(await migrationUploader.sync()).toBe('disabled');
  // The disabled upload does not end the run; the message comes from the refusal of the sync
  // request that follows.
  expect(await rpcs['syncToWeb.run']({})).toMatchObject({
    error: { message: "Sync to Web isn't available yet." },
  });
  // A refused run stores no time.
  expect(await rpcs['syncToWeb.getState']({})).toEqual({ ok: true, data: { lastSyncedAt: null } });
});

test('a sync after an incomplete upload succeeds, says so, and is remembered', async () => {
  writeFiles(getMemoryDir(), { 'note.md': 'Note' });
  // The sync itself succeeds while each upload gets an HTML error page, as a gateway might send.
  const backendFetch: BackendFetch = async (path) =>
    path.endsWith('/sync')
      ? Response.json({ data: { lastSyncedAt: 'noon', attention: [] } })
      : new Response('<html>', { status: 502 });
  const rpcs = createSyncToWebRpcs({
    backendFetch,
    migrationUploader: createMigrationUploader(backendFetch, NOTHING_TO_UPLOAD),
  });
  expect(await rpcs['syncToWeb.run']({})).toMatchObject({
    data: { attention: [{ reason: 'local_upload_incomplete' }] },
  });
  // The time is kept as the string the server sent, so even 'noon' comes back unchanged.
  expect(await rpcs['syncToWeb.getState']({})).toMatchObject({ data: { lastSyncedAt: 'noon' } });
});
