/*
 * Tests which place a path in a chat leads to when it is opened, read or saved. Each test installs
 * a fake main process through openSession, wraps a few stub actions with withSessionFileActions,
 * sometimes also with withAnswerFolder, and checks which path or reference reaches the stubs. The
 * fake bridge and the findCopy handler stand for the two ways to a file: directly by its path, or
 * through what the session keeps. The stores must be filled before an action runs, since paths are
 * resolved against the stored session.
 */
import { fail, type IpcResponse, ok } from '@ostral/contract/envelope';
import { expect, test, vi } from 'vitest';
import { installMainProcess, sessionRecord } from '../stores/main-process.fixture';
import { sessionStore } from '../stores/session/session-store';
import { workspaceStore } from '../stores/workspace/workspace-store';
import { withAnswerFolder, withSessionFileActions } from './session-file-actions';

/**
 * The fake session can read both of these, but it has stats for the first one only.
 */
const KEPT = ['data/kept.json', 'attachments/1_a.jpg'];
/**
 * Kept at module level so the copy test can inspect its calls after openSession has put it into
 * the bridge.
 */
const openSessionFile = vi.fn(async () => {});

/**
 * The handlers go in first because both store calls at the end fetch their data from them. By
 * default findCopy answers with null, which means the chat holds no copy of the path.
 */
async function openSession(fields: object, findCopy = (_path: unknown): IpcResponse => ok(null)) {
  const session = sessionRecord('a', fields);
  installMainProcess(
    {
      'sessions.bootstrap': () => ok({ sessions: [session], drafts: {} }),
      'sessions.get': () => ok(session),
      'session.findCopy': ({ path }) => findCopy(path),
    },
    {
      getWindowContext: async () => ({ workspaceId: 'one', route: '/home' }),
      // Failing under /Volumes makes the code under test treat those paths as unreadable, which is
      // what sends it on to findCopy. Paths elsewhere count as present.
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

// Without a working directory the session's own folder is the base, so the empty case ends in
// /sessions/a.
test.each([
  [{}, '/sessions/a/My plan.md'],
  [{ workingDirectory: '/work' }, '/work/My plan.md'],
])('a relative path starts in the working directory (%j)', async (fields, path) => {
  await openSession(fields);
  const onOpenFile = vi.fn();
  await withSessionFileActions({ onOpenFile }, 'a').onOpenFile?.('./My plan.md');
  expect(onOpenFile).toHaveBeenCalledWith(path);
});

// An answer's folder makes the link absolute before the session's step sees it, so /clients/berg
// wins over the current /clients/adler. With no folder given, the session's working directory
// decides.
test.each([
  ['/clients/berg', '/clients/berg/Offer.docx'],
  [undefined, '/clients/adler/Offer.docx'],
])(
  'a link in an answer from %s, in a chat that works in another folder by now, opens %s',
  async (cwd, path) => {
    await openSession({ workingDirectory: '/clients/adler' });
    const onOpenFile = vi.fn();
    const answerActions = withAnswerFolder(withSessionFileActions({ onOpenFile }, 'a'), cwd);
    await answerActions.onOpenFile?.('Offer.docx');
    expect(onOpenFile).toHaveBeenCalledWith(path);
  },
);

// The two folders with id 1 are one folder under two names, and the later one, berg-gmbh, is
// expected to win. The bergmann case guards against matching by bare prefix: it starts with the
// same letters as /clients/berg but is another folder.
test.each([
  ['Offer.docx', '/clients/berg-gmbh/Offer.docx'],
  ['/clients/berg/2026/Offer.docx', '/clients/berg-gmbh/2026/Offer.docx'],
  ['/clients/bergmann/Offer.docx', '/clients/bergmann/Offer.docx'],
])('a link to %s leads into the folder of its answer, which has another name by now', async (path, place) => {
  const folders = [
    { path: '/clients/berg', id: '1' },
    { path: '/clients/berg-gmbh', id: '1' },
    { path: '/clients/adler', id: '2' },
  ];
  await openSession({ workingDirectory: '/clients/adler', folders });
  const onOpenFile = vi.fn();
  await withAnswerFolder(withSessionFileActions({ onOpenFile }, 'a'), '/clients/berg').onOpenFile?.(path);
  expect(onOpenFile).toHaveBeenCalledWith(place);
});

// data/kept.json comes from the session itself. data/sales.json is missing there, so the read
// falls back to /work. An absolute path and one that starts with ~ pass through unchanged.
test.each([
  ['data/kept.json', 'session: data/kept.json'],
  ['data/sales.json', '/work/data/sales.json'],
  ['charts/sales.json', '/work/charts/sales.json'],
  ['/tmp/sales.json', '/tmp/sales.json'],
  ['~/sales.json', '~/sales.json'],
])('a block that names %s reads %s', async (path, expected) => {
  await openSession({ workingDirectory: '/work' });
  // Echoes the path it is given, so the result tells which place was read.
  const onReadFile = async (file: string) => file;
  expect(await withSessionFileActions({ onReadFile }, 'a').onReadFile?.(path)).toBe(expected);
});

test('a path leads to the file that lies there, through its copy where no page may look, and to no copy once it is gone', async () => {
  const ref = 'attachments/1_a.jpg';
  const gone = '“marks.xlsx” is not there.';
  // Gives four kinds of answer: a failed lookup for marks.xlsx, a current copy for a.jpg, an
  // outdated copy for turned.jpg, and null for the rest.
  const findCopy = vi.fn((path: unknown) => {
    if (path === '/Volumes/8A/marks.xlsx') return fail('internal', gone);
    const isCurrent = path === '/Volumes/Card/a.jpg';
    const copy = { ref, isCurrent, modifiedAt: 2 };
    return ok(isCurrent || path === '/Volumes/Card/turned.jpg' ? copy : null);
  });
  await openSession({}, findCopy);
  const onOpenFile = vi.fn();
  const onReadFile = () => Promise.reject(new Error('outside'));
  const actions = withSessionFileActions({ onOpenFile, onReadFile }, 'a');
  // The replace puts /Volumes/ before names without a leading slash, so 'Card/a.jpg' becomes
  // '/Volumes/Card/a.jpg' while '/home/b.txt' stays as it is.
  for (const path of ['/home/b.txt', 'Card/a.jpg', 'Card/turned.jpg', 'Card/other.jpg', '8A/marks.xlsx'])
    await actions.onOpenFile?.(path.replace(/^(?!\/)/, '/Volumes/'));
  // The readable file and the one without a copy go to the outer action. Both copies open through
  // the session, even the outdated one, and marks.xlsx reaches neither list because its lookup
  // fails.
  expect(onOpenFile.mock.calls).toEqual([['/home/b.txt'], ['/Volumes/Card/other.jpg']]);
  expect(openSessionFile.mock.calls).toEqual([
    ['a', ref],
    ['a', ref],
  ]);
  // Reading is stricter than opening: the copy's content replaces the file's only if the copy is
  // current. For turned.jpg the first error, 'outside', is thrown again.
  expect(await actions.onReadFile?.('/Volumes/Card/a.jpg')).toBe(`session: ${ref}`);
  await expect(actions.onReadFile?.('/Volumes/Card/turned.jpg')).rejects.toThrow('outside');
  // The 2 is the copy's own modifiedAt; the bridge's stats would have given 0.
  expect(await actions.onReadFileStats?.('/Volumes/Card/turned.jpg')).toMatchObject({ modifiedAt: 2 });
  // When the lookup itself fails, its message takes the place of the first read error.
  await expect(actions.onReadFile?.('/Volumes/8A/marks.xlsx')).rejects.toThrow(gone);
});

// The save action receives a whole path either way. data/kept.json has stats in the session, so it
// is saved from the session folder; data/sales.json has none and resolves to /work.
test.each([
  ['data/kept.json', '/sessions/a/data/kept.json'],
  ['data/sales.json', '/work/data/sales.json'],
])('a copy of %s is saved from %s', async (path, source) => {
  await openSession({ workingDirectory: '/work' });
  const onSaveFileAs = vi.fn(async () => ({ saved: true }));
  await withSessionFileActions({ onSaveFileAs }, 'a').onSaveFileAs?.(path);
  expect(onSaveFileAs).toHaveBeenCalledWith(source);
});
