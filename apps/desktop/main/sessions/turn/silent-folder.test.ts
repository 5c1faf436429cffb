import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { sleep } from '@ostral/core/async/delay';
import { findFolder, isFolderThere, isOutOfReach } from '@ostral/shared/files/folder-reach';
import { needs } from '@ostral/testkit/needs';
import { stall, text } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { beforeEach, expect, test, vi } from 'vitest';
import { setWorkingFolderSource, validateFilePath } from '../../platform/validate-file-path';
import { createSkillsHandler } from '../../skills/skills-resource';
import { startSessionManager, transcriptOf } from '../session-manager.fixture';

/** A server out of reach: each look at it takes long and finds nothing. A synchronous one holds up the application. */
const server = vi.hoisted(() => ({
  path: '',
  isSilent: false,
  /** Before that, it keeps everybody waiting. */
  wakesAt: 0,
  heldUpBy: [] as string[],
  asked: [] as string[],
}));

const isOnServer = (path: unknown) => server.isSilent && String(path).startsWith(server.path);

vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<Record<string, unknown>>();
  const watched = Object.entries(fs).map(([name, look]) => {
    if (!name.endsWith('Sync') || typeof look !== 'function') return [name, look];
    const watch = (...args: unknown[]) => {
      if (isOnServer(args[0])) server.heldUpBy.push(`${name} ${args[0]}`);
      return look(...args);
    };
    return [name, Object.assign(watch, look)];
  });
  return Object.fromEntries(watched);
});

vi.mock('node:fs/promises', async (importOriginal) => {
  const fs = await importOriginal<typeof import('node:fs/promises')>();
  const asking =
    <Answer>(look: (path: string) => Promise<Answer>) =>
    async (path: string) => {
      if (server.wakesAt > Date.now()) await sleep(server.wakesAt - Date.now());
      if (!isOnServer(path)) return look(path);
      server.asked.push(path);
      await sleep(100);
      throw new Error('Host is down');
    };
  return { ...fs, stat: asking(fs.stat), realpath: asking(fs.realpath) };
});

beforeEach(() => {
  server.path = tempDir();
  server.isSilent = false;
  server.asked = [];
});

test('a folder on a server that does not answer holds up only its own chat, which says so', async () => {
  const app = await startSessionManager();
  const folder = join(server.path, 'Hiring');
  mkdirSync(join(folder, '.claude/skills/cv'), { recursive: true });
  writeFileSync(join(folder, 'CLAUDE.md'), 'Be kind.');
  writeFileSync(join(folder, '.claude/skills/cv/SKILL.md'), '---\nname: cv\ndescription: Reads a CV\n---\n');
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Jobs', workingDirectory: folder });
  await app.turn(session, 'Who applied?');

  server.isSilent = true;
  await app.turn(session, 'And/or who else?');
  expect(app.model.turns.at(-1)?.raw).toContain('was gone when this message came');
  // The agent is only told of a card, and the user has nothing to send again.
  const card = { cardId: 'card', actionKind: 'email', outcome: 'timeout' } as const;
  await app.manager.dispatchAwaitedReplyResolution({ sessionId: session.id, ...card });
  await app.settled(3);
  const notices = JSON.stringify(session.entries);
  expect(notices.match(/cannot be reached|send your message again/g)).toEqual([
    'cannot be reached',
    'send your message again',
    'cannot be reached',
  ]);
  await app.restart();
  await app.manager.getSession(session.id);
  expect(server.heldUpBy).toEqual([]);
});

test('a workflow on a disk that has to wake first is offered once that has, and there for whoever picks it', async () => {
  const app = await startSessionManager();
  mkdirSync(join(server.path, '.claude/skills/cv'), { recursive: true });
  writeFileSync(
    join(server.path, '.claude/skills/cv/SKILL.md'),
    '---\nname: cv\ndescription: Reads a CV\n---\n',
  );
  const session = await app.create({ model: 'claude-sonnet-4-6', workingDirectory: server.path });
  const broadcastInvalidation = vi.fn();
  const skills = createSkillsHandler({ broadcastInvalidation });
  const list = () =>
    skills.list({ workspaceId: app.workspace.id, workingDirectory: server.path, __windowWebContentsId: 1 });
  server.wakesAt = Date.now() + 3000;
  expect(JSON.stringify(await list())).not.toContain('Reads a CV');
  await vi.waitFor(() => expect(broadcastInvalidation).toHaveBeenCalledOnce(), 10_000);
  expect(JSON.stringify(await list())).toContain('Reads a CV');

  server.wakesAt = Date.now() + 3000;
  const sending = app.manager.sendMessage(session.id, '/cv of Jo', undefined, undefined, {
    skillSlugs: ['cv'],
  });
  await vi.waitFor(() => expect(session.pendingInputs).toMatchObject([{ content: '/cv of Jo' }]), 2000);
  await sending;
  await app.settled(1);
  expect(session.pendingInputs).toEqual([]);
  expect(app.model.turns.at(-1)?.raw).not.toContain('has picked a workflow that this chat does not have');

  // It keeps its place also where the turn before it ends meanwhile.
  const gate = Promise.withResolvers<void>();
  app.model.script([stall(gate.promise), text('1')]);
  await app.manager.sendMessage(session.id, 'one');
  await app.manager.sendMessage(session.id, 'two');
  server.wakesAt = Date.now() + 3000;
  void app.manager.sendMessage(session.id, '/cv three', undefined, undefined, { skillSlugs: ['cv'] });
  await vi.waitFor(() => expect(session.pendingInputs).toHaveLength(2), 2000);
  gate.resolve();
  await app.settled(4);
  const sent = transcriptOf(session).filter((row) => row.startsWith('user'));
  expect(sent.slice(1)).toEqual(['user: one', 'user: two', expect.stringContaining('cv three')]);
});

test('a link to a file on a server that does not answer holds nothing up, and is not looked for in its folders', async () => {
  server.isSilent = true;
  const folder = join(server.path, 'Jörg');
  const look = () => validateFilePath(join(folder, 'Müller.pdf'));
  const looks = await Promise.allSettled([look(), look(), look()]);
  for (const { status } of looks) expect(status).toBe('rejected');
  await expect(look()).rejects.toThrow('“Müller.pdf” cannot be reached');
  expect(server.heldUpBy).toEqual([]);
  expect(server.asked).toEqual([folder, folder]);
});

test('a file on another disk is shown without a look at the folder on a server', async () => {
  needs('/etc/hosts');
  setWorkingFolderSource(() => [server.path, '/etc']);
  server.isSilent = true;
  expect(await validateFilePath('/etc/hosts')).toBe('/etc/hosts');
  expect(server.asked).toEqual([]);
});

test('nobody waits longer than they want to for a folder, which is there again once it answers', async () => {
  const file = join(server.path, 'cv.pdf');
  server.isSilent = true;
  await findFolder(server.path, 1);
  expect(isOutOfReach(file)).toBe(true);
  server.isSilent = false;
  await vi.waitFor(async () => {
    await findFolder(server.path);
    expect(isOutOfReach(file)).toBe(false);
  });
});

test('a server that does not answer is asked once for all folders on it', async () => {
  server.path = process.platform === 'win32' ? '\\\\office\\jobs\\' : '/Volumes/Jobs';
  server.isSilent = true;
  const folders = ['Clerk', 'Cook'].map((name) => join(server.path, name));
  await Promise.all(folders.map((folder) => findFolder(folder, 1)));
  expect(folders.map(isOutOfReach)).toEqual([true, true]);
  expect(server.asked).toEqual([server.path]);
});

test('a folder that answers again is there for every chat', async () => {
  const folder = join(server.path, 'Hiring');
  const within = join(folder, 'Clerk');
  await findFolder(folder);
  mkdirSync(within, { recursive: true });
  expect(isFolderThere(folder)).toBe(true);

  server.isSilent = true;
  await findFolder(folder);
  expect(isFolderThere(within)).toBe(false);
  server.isSilent = false;
  await findFolder(within);
  expect(isFolderThere(within)).toBe(true);
});
