/*
 * These tests play a page that talks to the file channels through an in-memory host, which records
 * what would have been opened, revealed or dragged. Their main subject is the choice between the
 * user's own file and the copy kept by the chat: which of them a click, a reveal or a drag takes
 * depends on whether the own file is still there and unchanged. Modification times matter for
 * this, so the tests wait for the file clock between writes. The rest covers thumbnails, refusals
 * and special kinds of files.
 */
import { execFileSync } from 'node:child_process';
import { copyFileSync, existsSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import type { FileDragFacet } from '@ostral/host/facets/shell';
import { putConfig, useFreshConfigFolder, workspaceEntry } from '@ostral/shared/config/config-folder.fixture';
import { assistantEntry } from '@ostral/shared/sessions/entries.fixture';
import { getOpenedAttachmentsPath, getSessionPath } from '@ostral/shared/sessions/session-paths';
import { writeOstralSidecar } from '@ostral/shared/sessions/sidecar';
import { deleteSession } from '@ostral/shared/sessions/storage';
import { writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { fileClockPasses } from '@ostral/testkit/file-clock';
import { buildHelperScript } from '@ostral/testkit/helper-script';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { needs } from '@ostral/testkit/needs';
import { tempDir } from '@ostral/testkit/temp-dir';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import { attachPicture, recordAttachments } from '../attachments/attachments.fixture';
import { findCopy } from '../attachments/shown-file';
import { registerShellChannels } from '../platform/shell-channels';
import { writeEngineTranscript } from '../sessions/store/store.fixture';
import { thumbnailOfBytes } from './attachment-thumbnails';
import { registerFileChannels } from './register-file-channels';

useFreshConfigFolder();

/** Window 1 shows a workspace; any other shows none. */
function start(paths = {}, fileDrag?: FileDragFacet) {
  // Each test gets a workspace of its own. The paths are laid over the host's, and without a
  // fileDrag the host has none.
  const root = tempDir();
  putConfig({ workspaces: [workspaceEntry('w', root)] });
  const host = createMemoryHost();
  registerFileChannels({
    host: { ...host, fileDrag, app: { ...host.app, paths: { ...host.app.paths, ...paths } } },
    windowManager: { getWorkspaceForWindow: (id) => (id === 1 ? 'w' : undefined) },
  });
  return { host, root, page: host.bridgeFor(1) };
}

test('a picked picture gets a thumbnail, is stored, and is read back and opened by its reference', async () => {
  const { host, page } = start();
  const path = join(tempDir(), 'chart.png');
  await sharp({ create: { width: 400, height: 200, channels: 3, background: 'teal' } }).toFile(path);
  // The answer has to be queued before the page opens the dialog.
  host.desktop.answerNextDialog([path]);

  const [picked] = await page.openFileDialog();
  const attachment = await page.readFileAttachment(picked?.handle ?? '');
  if (!attachment) throw new Error('The picked file was not read');
  // The edge of 200 bounds the longer side, so 400 by 200 is halved to 200 by 100.
  expect(await sharp(Buffer.from(attachment.thumbnailBase64 ?? '', 'base64')).metadata()).toMatchObject({
    width: 200,
    height: 100,
  });
  // Twenty-five photos would stop the window for a minute, and could not be sent at all.
  expect(attachment).not.toHaveProperty('base64');
  // The same file by its path gives null: here a handle is accepted, and a path is not one.
  expect(await page.readFileAttachment(path)).toBeNull();

  const { ref = '', storedPath } = await page.storeAttachment('s1', attachment);
  // The full picture comes back byte for byte; only the thumbnail is scaled.
  expect(await page.readSessionFileDataUrl('s1', ref)).toBe(
    `data:image/png;base64,${readFileSync(path, 'base64')}`,
  );
  expect(await page.readSessionFileThumbnail('s1', ref)).toMatch(/^data:image\/png;base64,./);
  await page.openSessionFile('s1', ref);
  expect(host.desktop.openedPaths).toEqual([storedPath]);
});

test("the file dialog of a chat's drafts begins where the agent's latest document is to be found", async () => {
  const { host, root, page } = start();
  const sdkCwd = getSessionPath(root, 's1');
  // The second document is presented but never written to disk, so it stands for one that was
  // deleted.
  const [letter, deleted] = [join(sdkCwd, 'Letter.docx'), join(homedir(), 'Former.docx')];
  // The index serves as the time, which makes the missing document the later of the two. The
  // dialog has to pass over it and settle on the letter.
  const entries = [letter, deleted].map((filePath, index) => ({
    ...assistantEntry(filePath, [
      { type: 'tool_use', id: filePath, name: 'mcp__session__present_work_result', input: { filePath } },
    ]),
    timestamp: new Date(index).toISOString(),
  }));
  const sdkSessionId = writeEngineTranscript(sdkCwd, entries);
  writeOstralSidecar(root, 's1', {
    sidecarVersion: 1,
    sessionId: 's1',
    sdkSessionId,
    sdkCwd,
    createdAt: 1,
    lastUsedAt: 1,
  });
  writeFileSync(letter, 'Dear');

  await page.openFileDialog('s1');
  await page.openFileDialog('another');
  await page.openFileDialog();
  const begins = host.desktop.shownDialogs.map((shown) => 'defaultPath' in shown && shown.defaultPath);
  // The first dialog starts in the folder of the letter. A session without documents and a call
  // without a session leave the start open.
  expect(begins).toEqual([sdkCwd, undefined, undefined]);
});

test('what was attached is sent and shown, and a click opens the user’s own file, or a write-protected copy where that is gone', async () => {
  const { host, root, page } = start();
  registerShellChannels(host);
  const own = join(homedir(), 'statement.csv');
  // Both rounds write to the same path, so the second replaces the contents of the first. The wait
  // at the end gives the next write a different modification time.
  async function attach(content: string) {
    writeFileSync(own, content);
    host.desktop.answerNextDialog([own]);
    const [picked] = await page.openFileDialog();
    const attachment = await page.readFileAttachment(picked?.handle ?? '');
    if (!attachment) throw new Error('The picked file was not read');
    await fileClockPasses();
    return attachment;
  }
  // The array runs one call after the other. In parallel, the two would overwrite each other's
  // file and dialog answer.
  const chosen = [await attach('October'), await attach('November')];
  const stored = await Promise.all(chosen.map((attachment) => page.storeAttachment('s1', attachment)));
  const [october, november] = stored as [StoredAttachment, StoredAttachment];
  recordAttachments(root, october, november);
  const read = async ({ ref = '', storedPath }: StoredAttachment) => [
    await page.readSessionFile('s1', ref),
    await page.readFile(storedPath),
  ];
  // Gives the results of three actions in order: open by reference, open by stored path, show in
  // folder. splice empties the host's lists, so the next call starts from nothing.
  async function open({ ref = '', storedPath }: StoredAttachment) {
    await page.openSessionFile('s1', ref);
    await page.openFile(storedPath);
    await page.showSessionFileInFolder('s1', ref);
    return [...host.desktop.openedPaths.splice(0), ...host.desktop.revealedPaths.splice(0)];
  }
  // The own file says November by now, yet each attachment still reads as it was when it was sent.
  expect([await read(october), await read(november)]).toEqual([
    ['October', 'October'],
    ['November', 'November'],
  ]);
  // Opening goes to the user's file for both, even for October, whose text has been overwritten
  // there since.
  for (const attached of [november, october]) expect(await open(attached)).toEqual([own, own, own]);

  // What the user adds to the copy would be missing from their own file.
  rmSync(own);
  const shown = join(getOpenedAttachmentsPath(root, 's1'), october.id, 'statement.csv');
  // With the own file gone, both ways of opening lead to a separate copy, while showing in the
  // folder leads to the stored file itself.
  expect(await open(october)).toEqual([shown, shown, october.storedPath]);
  // The mask 0o222 covers the write bits of owner, group and others, so 0 means that nobody may
  // write.
  expect([readFileSync(shown, 'utf8'), statSync(shown).mode & 0o222]).toEqual(['October', 0]);
  await fileClockPasses();
  // Once the stored file has been changed after the copy was made, it is opened itself, and not
  // through the protected copy.
  writeFileSync(october.storedPath, 'OCTOBER');
  expect(await open(october)).toEqual(Array(3).fill(october.storedPath));
  writeFileSync(own, 'December');
  // utimes counts in seconds, so the file that is back under the old name is dated one second
  // after the epoch, far older than the stored one. It does not win back the click.
  utimesSync(own, 1, 1);
  writeFileSync(october.storedPath, 'Corrected where the user could not know it');
  expect(await open(october)).toEqual(Array(3).fill(october.storedPath));
  expect(await deleteSession(root, 's1')).toBe(true);
  // The copies made for opening go together with their session.
  expect(existsSync(shown)).toBe(false);
});

test("of a result on another disk the chat's copy opens, write-protected, only while that is away", async () => {
  const { host, root, page } = start();
  // Not written yet, which stands for a disk that is away.
  const own = join(tempDir(), 'Report.docx');
  const folder = getSessionPath(root, 's1');
  const [copy, only] = ['downloads/Report.docx', 'downloads/Only.docx'];
  writeFiles(folder, { [copy]: 'as handed over', [only]: 'from /tmp' });
  // The first result has an original elsewhere; the second has none, so the chat's file is the
  // only one.
  writeOstralSidecar(root, 's1', {
    sidecarVersion: 1,
    sessionId: 's1',
    createdAt: 1,
    lastUsedAt: 1,
    sessionFileRefsByToolUseId: { t: { ref: copy, originalPath: own }, u: { ref: only } },
  });
  async function open(ref: string) {
    await page.openSessionFile('s1', ref);
    return host.desktop.openedPaths.splice(0);
  }
  const shown = join(getOpenedAttachmentsPath(root, 's1'), 'Report.docx');
  expect(await open(copy)).toEqual([shown]);
  expect(statSync(shown).mode & 0o222).toBe(0);
  // As soon as the original is there, it is opened, although its contents differ from the copy.
  writeFileSync(own, 'corrected');
  expect(await open(copy)).toEqual([own]);
  // Without an original, the file in the session's folder is opened directly, with no protected
  // copy in between.
  expect(await open(only)).toEqual([join(folder, only)]);
});

test('a drag takes the file itself along', async () => {
  const dragged: string[] = [];
  const { root, page } = start({}, { start: async (_page, file) => void dragged.push(file) });
  const own = join(homedir(), 'marks.csv');
  writeFileSync(own, 'as attached');
  const { ref } = attachPicture(root, own, 'as attached');
  // The page gets nothing to wait for when it starts a drag, so the test polls for the recorded
  // file.
  page.startSessionFileDrag('s1', ref);
  await expect.poll(() => dragged).toEqual([own]);

  // This text was dropped without a file behind it, so its path is just its name and the stored
  // copy is all there is to drag. It has to arrive under the plain name.
  const dropped = { type: 'text', name: 'Notes.txt', mimeType: 'text/plain', size: 4, text: 'Milk' } as const;
  const stored = await page.storeAttachment('s1', { ...dropped, path: dropped.name });
  page.startSessionFileDrag('s1', stored.ref ?? '');
  await expect.poll(() => dragged.slice(1).map((path) => basename(path))).toEqual(['Notes.txt']);
  expect(readFileSync(dragged[1] ?? '', 'utf8')).toBe('Milk');
});

test('a copy stands for a path as long as the file there is the same, and for none that is gone', async () => {
  const { root } = start();
  // The name is written with a "u" and a combining mark. The lookup below uses the composed "ü",
  // and both spellings have to find the same attachment.
  const own = join(homedir(), 'Ku\u0308che.jpg');
  writeFileSync(own, 'as attached');
  const { ref } = attachPicture(root, own, 'as attached');
  const find = (path: string) => findCopy({ workspaceRootPath: root, sessionId: 's1' }, path);
  expect(await find(own.normalize())).toEqual({ ref, isCurrent: true, modifiedAt: statSync(own).mtimeMs });
  expect(await find(join(homedir(), 'other.jpg'))).toBeUndefined();
  // Without the wait, the rewritten file could keep its modification time.
  await fileClockPasses();
  writeFileSync(own, 'turned by the agent');
  // The copy is still found, but it is marked as out of date, and the time given is that of the
  // file as it is now.
  expect(await find(own)).toEqual({ ref, isCurrent: false, modifiedAt: statSync(own).mtimeMs });
  rmSync(own);
  // A missing file rejects, whereas a path that was never attached gives undefined.
  await expect(find(own)).rejects.toThrow('ENOENT');
});

test('a picture opens, and is dragged, as it was sent, also once another has taken its name', async () => {
  const dragged: string[] = [];
  const { host, root, page } = start({}, { start: async (_page, file) => void dragged.push(file) });
  const own = join(homedir(), 'Scan.jpg');
  writeFileSync(own, 'January');
  // As in an older chat, which keeps it reduced and without its time.
  const { ref } = attachPicture(root, own, 'Jan');
  await page.openSessionFile('s1', ref);
  await fileClockPasses();
  // Another picture now has the name. From here on, opening and dragging have to give what was
  // sent.
  writeFileSync(own, 'May');
  await page.openSessionFile('s1', ref);
  await page.showSessionFileInFolder('s1', ref);
  page.startSessionFileDrag('s1', ref);

  const { openedPaths, revealedPaths } = host.desktop;
  // The first click came before the change and opened the own file. Showing in the folder leads
  // there even afterwards.
  expect([openedPaths[0], revealedPaths]).toEqual([own, [own]]);
  await expect.poll(() => dragged).toHaveLength(1);
  // "Jan" is the content of the kept copy, so neither the second click nor the drag took "May"
  // from the own file.
  const taken = [openedPaths[1], ...dragged].map((path = '') => readFileSync(path, 'utf8'));
  expect(taken).toEqual(['Jan', 'Jan']);
  expect(statSync(openedPaths[1] ?? '').mode & 0o222).toBe(0);
});

test('a page reads neither secrets, nor outside a session, nor without a workspace', async () => {
  const { host, page } = start();
  for (const name of ['plan.md', '.env']) writeFileSync(join(homedir(), name), 'text');
  // The tilde is expanded to the home folder, where an ordinary file can be read although it lies
  // outside the session.
  expect(await page.readFile('~/plan.md')).toBe('text');
  await expect(page.readFile('~/.env')).rejects.toThrow(
    'Failed to read file: Access denied: cannot read sensitive files',
  );
  const gone = '“gone.md” is not there. It may have been moved, renamed or deleted.';
  await expect(page.readFileStats('~/gone.md')).rejects.toThrow(`Failed to read file: ${gone}`);
  // The space makes the session id invalid, which is refused before the reference matters.
  await expect(page.readSessionFile('a b', 'data/x')).rejects.toThrow(
    'Failed to read session file: read_failed: Security Error: Invalid session ID format',
  );
  // The reference would lead out of the session's folder.
  await expect(page.openSessionFile('s1', '../x')).rejects.toThrow(
    'Failed to open session file: invalid_ref',
  );
  // Window 2 shows no workspace, so there is no root in which to look for the session.
  await expect(host.bridgeFor(2).readSessionFileStats('s1', 'data/x')).rejects.toThrow(
    'Cannot determine workspace for session file access',
  );
});

test('a program that is named like a document is shown in its folder', async () => {
  const { host, page } = start();
  registerShellChannels(host);
  const { ref = '', storedPath } = await page.storeAttachment('s1', {
    type: 'text',
    path: '',
    name: 'Invoice\u202efdp.exe',
    mimeType: 'text/plain',
    size: 1,
    text: 'x',
  });
  // The turning character is gone from the stored name, and the real ending remains visible.
  expect(ref).toMatch(/_Invoicefdp\.exe$/);
  await page.openSessionFile('s1', ref);
  await page.openFile(storedPath);
  expect(host.desktop.openedPaths).toEqual([]);
  // Neither way of opening runs the program; each one reveals it instead.
  expect(host.desktop.revealedPaths).toEqual([storedPath, storedPath]);
});

test('a page gets a HEIC photo of the user in a format that it can draw', async () => {
  const resources = tempDir();
  // The conversion runs in a worker, whose script is built into the resources folder that the host
  // is then told to use.
  await buildHelperScript('attachment-worker', join(resources, 'scripts'));
  const { page } = start({ resources });
  const photo = join(homedir(), 'IMG_1.HEIC');
  copyFileSync(join(import.meta.dirname, '../attachments/red-64x48.fixture.heic'), photo);
  // Base64 contains no comma, so the split yields the type and the data.
  const [type, data = ''] = (await page.readFileDataUrl(photo)).split(',');
  expect(type).toBe('data:image/jpeg;base64');
  expect(await sharp(Buffer.from(data, 'base64')).metadata()).toMatchObject({ width: 64, height: 48 });
});

test('a pipe is not read', async () => {
  needs('pipes among its files');
  const pipe = join(homedir(), 'pipe.json');
  // Reading a pipe without a writer would wait without end, so the request has to be refused
  // before the read begins.
  execFileSync('mkfifo', [pipe]);
  await expect(start().page.readFile(pipe)).rejects.toThrow('Not a regular file');
});

test("a page's MIME type cannot steer the temporary file", async () => {
  const createFromFile = vi.fn(async (_path: string) => null);
  // The part after the slash loses its dots and backslashes, which leaves "svg+xml" as the ending.
  // The bytes can be empty because the mock never reads them.
  await thumbnailOfBytes({ setHandler() {}, createFromFile }, new Uint8Array(), 'image/..\\..\\svg+xml');
  const path = createFromFile.mock.calls[0]?.[0] ?? '';
  expect(dirname(path)).toBe(tmpdir());
  // The character before the ending is the last hexadecimal digit of the UUID, so nothing of the
  // type has slipped in between.
  expect(path).toMatch(/[\da-f]\.svg\+xml$/);
});
