import { ok } from '@ostral/contract/envelope';
import { expect, test, vi } from 'vitest';
import { installMainProcess, sessionRecord } from '../stores/main-process.fixture';
import { sessionStore } from '../stores/session/session-store';
import { workspaceStore } from '../stores/workspace/workspace-store';
import { withSessionFileActions } from './session-file-actions';

const KEPT = ['data/kept.json', 'attachments/1_a.jpg'];
const RESULT = 'downloads/Questions.docx';
const openSessionFile = vi.fn(async () => {});

async function openSession(fields: object) {
  const session = sessionRecord('a', fields);
  installMainProcess(
    {
      'sessions.bootstrap': () => ok({ sessions: [session], drafts: {} }),
      'sessions.get': () => ok(session),
    },
    {
      getWindowContext: async () => ({ workspaceId: 'one', route: '/home' }),
      async readFileStats(path) {
        if (path.startsWith('/Volumes')) throw new Error('outside');
        return { size: 1, modifiedAt: 0 };
      },
      openSessionFile,
      async readSessionFile(_sessionId, ref) {
        if (!KEPT.includes(ref)) throw new Error('missing');
        return `session: ${ref}`;
      },
      async readSessionFileStats(_sessionId, ref) {
        if (ref !== 'data/kept.json') throw new Error('missing');
        return { size: 1, modifiedAt: 0 };
      },
    },
  );
  await workspaceStore.reconcileFromMain();
  await sessionStore.ensureSessionMessagesLoaded('a');
}

test.each([
  [{}, '/sessions/a/My plan.md'],
  [{ workingDirectory: '/work' }, '/work/My plan.md'],
])('a relative path starts in the working directory (%j)', async (fields, path) => {
  await openSession(fields);
  const onOpenFile = vi.fn();
  withSessionFileActions({ onOpenFile }, 'a').onOpenFile?.('./My plan.md');
  expect(onOpenFile).toHaveBeenCalledWith(path);
});

test.each([
  ['data/kept.json', 'session: data/kept.json'],
  ['data/sales.json', '/work/data/sales.json'],
  ['charts/sales.json', '/work/charts/sales.json'],
  ['/tmp/sales.json', '/tmp/sales.json'],
  ['~/sales.json', '~/sales.json'],
])('a block that names %s reads %s', async (path, expected) => {
  await openSession({ workingDirectory: '/work' });
  const onReadFile = async (file: string) => file;
  expect(await withSessionFileActions({ onReadFile }, 'a').onReadFile?.(path)).toBe(expected);
});

test('a link to a file of the chat leads through the copy there where no page may look, or when it is gone', async () => {
  const ref = 'attachments/1_a.jpg';
  const attachments = [
    { originalPath: '/Volumes/Card/Ku\u0308che.jpg', ref },
    { originalPath: '/home/b.txt', ref: 'x' },
  ];
  const input = { variant: 'file', filePath: RESULT, originalPath: '/Volumes/Card\\Questions.docx' };
  const call = { type: 'tool_use', id: 'c', name: 'mcp__session__present_work_result', input };
  await openSession({
    entries: [
      { type: 'user', uuid: 'u', message: { role: 'user', content: '' }, ostral: { attachments } },
      { type: 'assistant', uuid: 'a', message: { role: 'assistant', content: [call] } },
    ],
  });
  const opened: string[] = [];
  const onOpenFile = (path: string) => void opened.push(path);
  const onReadFile = () => Promise.reject(new Error('outside'));
  const actions = withSessionFileActions({ onOpenFile, onReadFile }, 'a');
  for (const path of [
    '/Volumes/Card/K\u00fcche.jpg',
    '/home/b.txt',
    '/Volumes/Card/other.jpg',
    '/Volumes/Card/Questions.docx',
  ])
    actions.onOpenFile?.(path);
  await expect.poll(() => opened).toEqual(['/Volumes/Card/other.jpg', '/home/b.txt']);
  expect(openSessionFile.mock.calls).toEqual([
    ['a', ref],
    ['a', RESULT],
  ]);
  expect(await actions.onReadFile?.('/Volumes/Card/K\u00fcche.jpg')).toBe(`session: ${ref}`);
});

test.each([
  ['data/kept.json', '/sessions/a/data/kept.json'],
  ['data/sales.json', '/work/data/sales.json'],
])('a copy of %s is saved from %s', async (path, source) => {
  await openSession({ workingDirectory: '/work' });
  const onSaveFileAs = vi.fn(async () => ({ saved: true }));
  await withSessionFileActions({ onSaveFileAs }, 'a').onSaveFileAs?.(path);
  expect(onSaveFileAs).toHaveBeenCalledWith(source);
});
