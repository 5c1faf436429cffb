/*
 * Tests the parts of the platform folder that deal with files, links, the shell's environment and
 * macOS or Linux peculiarities. Each test starts with a fresh workspace and works on real files in
 * the test's home folder, while commands and dialogs are replaced by prepared answers. The largest
 * group covers the path guard, which decides by a path's text and by where it leads whether a page
 * may have the file. Cases that depend on the system first state what they need.
 */
import { mkdirSync, readFileSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import type { CommandRunner } from '@ostral/shared/process/command-runner';
import { setUpWorkspace, writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { linkFolder } from '@ostral/testkit/link-folder';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { needs } from '@ostral/testkit/needs';
import sharp from 'sharp';
import { beforeEach, expect, test, vi } from 'vitest';
import { attachPicture } from '../attachments/attachments.fixture';
import { searchFiles } from './file-search';
import { ensureLinuxProtocolHandler } from './linux-protocol-handler';
import { promptMoveToApplicationsFolder } from './move-to-applications';
import { registerShellChannels } from './shell-channels';
import { loadShellEnv } from './shell-env';
import { createThumbnailHandler } from './thumbnails';
import { resolveAndValidateFilePath, setWorkingFolderSource, validateFilePath } from './validate-file-path';

/**
 * Gives the same output whatever the command is. As a mock it also records its calls, so a test
 * can check which commands were run.
 */
const printing = (stdout: string, exitCode = 0) =>
  vi.fn<CommandRunner>(async () => ({ stdout, stderr: '', exitCode, timedOut: false }));
const MAC = { platform: 'darwin', devServerUrl: undefined } as const;

// Vitest would call a function returned from this hook as a clean-up, so `void` drops the result.
beforeEach(() => void setUpWorkspace());

test.each([
  ['notes.txt', 'Only absolute'],
  ['/etc/hosts', 'outside allowed'],
  ['~/.ssh/id_ed25519', 'sensitive'],
  ['~/app/.env.local', 'sensitive'],
  ['~/Secrets.yaml', 'sensitive'],
])('the path guard refuses %s', async (path, reason) => {
  // The reason is checked as well, so that a path refused by the wrong rule fails the test.
  await expect(validateFilePath(path)).rejects.toThrow(reason);
});

test('the path guard judges a link by where it leads', async () => {
  writeFiles(homedir(), { '.ssh/config': '' });
  // The name ~/link/config has nothing sensitive in it; only the target of the link does.
  linkFolder(join(homedir(), '.ssh'), join(homedir(), 'link'));
  await expect(validateFilePath('~/link/config')).rejects.toThrow('sensitive');
});

// Windows would log in to the host of such a path, so even one that leads to an allowed file is judged by its text.
test('the path guard touches no path of another host, unless the user works there', async () => {
  needs('/proc/self/root');
  writeFiles(homedir(), { 'a.txt': '' });
  // On Linux /proc/self/root leads back to the root folder, so this path reaches a.txt, which
  // exists and is allowed. Its text still begins with two slashes, like a Windows path to another
  // host.
  const path = `//proc/self/root${homedir()}/a.txt`;
  await expect(validateFilePath(path)).rejects.toThrow('outside allowed');
  // The same text is admitted as soon as the user's working folder begins that way.
  setWorkingFolderSource(() => ['//proc/self/root']);
  expect(await validateFilePath(path)).toBe(realpathSync(path));
});

test('the path guard admits "~" and a working folder elsewhere, but not the whole disk', async () => {
  const projects = resolve('/srv/projects');
  // The root of the disk is listed as a working folder too. If it counted, each path would be
  // inside it and the last refusal below would not happen.
  setWorkingFolderSource(() => [resolve('/'), projects]);
  expect(await resolveAndValidateFilePath('~')).toBe(realpathSync(homedir()));
  // The file was not written, which shows that a path is admitted by its place and comes back as
  // it was given.
  expect(await validateFilePath(join(projects, 'a.pdf'))).toBe(join(projects, 'a.pdf'));
  // The path /srv/projects2 starts with the same characters as /srv/projects, so a plain
  // comparison of beginnings would let it in.
  await expect(validateFilePath(`${projects}2`)).rejects.toThrow('outside allowed');
});

test('the path guard finds what lay in the configuration folder before that moved', async () => {
  const { home, root } = setUpWorkspace();
  // The files are written only to the present folder. The paths asked for lie under "former",
  // where there is nothing, and have to be led here.
  writeFiles(root, { 'sessions/s1/report.md': '', 'crm/leads.csv': '' });
  for (const name of ['sessions/s1/report.md', 'crm/leads.csv'])
    expect(await validateFilePath(join(home, 'former/workspaces/sales', name))).toBe(
      realpathSync(join(root, name)),
    );
});

// Each row pairs the name as someone writes it with the name on disk: a plain space for a narrow
// no-break one, readable letters for percent codes, and composed letters with a line number for
// decomposed ones.
test.each([
  ['Shot 3.14 PM.png', 'Shot 3.14\u202fPM.png'],
  ['חוזה שכירות.docx', `${encodeURIComponent('חוזה שכירות')}.docx`],
  ['Jörg/Lebenslauf_Müller.md:12', 'Jörg/Lebenslauf_Müller.md'.normalize('NFD')],
])('the path guard finds a file by how its name reads: %s', async (named, onDisk) => {
  writeFiles(homedir(), { [onDisk]: '' });
  expect(await validateFilePath(join('~', named))).toBe(realpathSync(join(homedir(), onDisk)));
  // No file has this name, so nothing may be put in its place: the path keeps the name that was
  // asked for.
  expect(await validateFilePath('~/Jörg/Shot 4 PM.png')).toMatch(/Shot 4 PM\.png$/);
});

test('the path guard takes the end of a name for a line only where nothing has that name', async () => {
  needs('file names with a colon');
  // Both "Season 2025" and "Season 2025:26" exist, so the second name has two possible readings.
  writeFiles(homedir(), { Makefile: '', 'Season 2025/a.txt': '', 'Season 2025:26/a.txt': '' });
  // Nothing is called "Makefile:12:5", so line and column are cut off and Makefile is found.
  expect(await validateFilePath('~/Makefile:12:5')).toBe(realpathSync(join(homedir(), 'Makefile')));
  // Here the whole name exists, so ":26" is part of it and not a line in "Season 2025".
  expect(await validateFilePath('~/Season 2025:26')).toBe(realpathSync(join(homedir(), 'Season 2025:26')));
});

test('on Windows, the path guard knows a file by the name that Git Bash gives it', async () => {
  needs('files that are named by their drive');
  writeFiles(homedir(), { 'a.txt': '' });
  const path = realpathSync(join(homedir(), 'a.txt'));
  // Turns a path such as C:\Users\a.txt into /c/Users/a.txt.
  const inGitBash = path.replace(/^([A-Z]):/, (_, drive) => `/${drive.toLowerCase()}`).replaceAll('\\', '/');
  expect([await validateFilePath(inGitBash), await resolveAndValidateFilePath(inGitBash)]).toEqual([
    path,
    path,
  ]);
  // Both drives are given as working folders, but only D: is admitted as a whole; a file in the
  // Windows folder on C: stays refused.
  setWorkingFolderSource(() => ['D:\\', 'C:\\']);
  expect(await validateFilePath('D:\\Invoices\\1.pdf')).toBe('D:\\Invoices\\1.pdf');
  await expect(validateFilePath('C:\\Windows\\win.ini')).rejects.toThrow('outside allowed');
});

test('the path guard admits what a command wrote to /tmp where the user has another temporary folder', async () => {
  needs('/tmp');
  // Node takes its temporary folder from this variable, so /tmp has to be admitted on its own
  // account.
  vi.stubEnv('TMPDIR', homedir());
  expect(await validateFilePath('/tmp')).toBe(realpathSync('/tmp'));
});

test('a page cannot have a file link opened', async () => {
  const host = createMemoryHost();
  registerShellChannels(host);
  await expect(host.bridgeFor(1).openUrl('file:///etc/hosts')).rejects.toThrow(
    'Failed to open URL: Only http',
  );
  // The refusal has to come before the system is asked, so no address may have been recorded.
  expect(host.desktop.openedUrls).toEqual([]);
});

test('file search puts folders first and skips hidden and generated ones', async () => {
  const base = join(homedir(), 'project');
  // The query is in capitals and still matches. The folders "a" and "a/b" do not match but are
  // searched, and "x" counts because its path contains the query. The name "x" is shorter than
  // "plan.md", so it comes before it.
  writeFiles(base, { 'plan.md': '', 'a/b/plans/x': '', 'node_modules/plan': '', '.git/plan': '' });
  expect((await searchFiles(base, 'PLAN')).map(({ relativePath }) => relativePath)).toEqual([
    'a/b/plans',
    'a/b/plans/x',
    'plan.md',
  ]);
});

test('a multi-line shell variable stays whole, and a failed shell falls back to the common folders', async () => {
  const env: NodeJS.ProcessEnv = { PATH: '/usr/local/bin:/bin' };
  // What the shell prints before the marker is not part of the variables. They are separated by a
  // zero character, so the second line belongs to KEY; split at line breaks, it would have
  // replaced PATH.
  await loadShellEnv(MAC, env, printing('Hello=1\n__ENV_START__KEY=a\nPATH=/evil\0LANG=pt_PT.UTF-8\0'));
  expect(env).toEqual({ PATH: '/usr/local/bin:/bin', KEY: 'a\nPATH=/evil', LANG: 'pt_PT.UTF-8' });

  // Without a language in the environment, the fallback for the character set in the last check
  // can show.
  delete env.LANG;
  await loadShellEnv(MAC, env, printing('', 1));
  // The common folders come first and /bin is kept at the end. The dots in the pattern also match
  // a slash or backslash.
  expect(env.PATH).toMatch(/^\/opt\/homebrew\/bin:.*\.cargo.bin:\/bin$/);
  expect(env.LC_CTYPE).toBe('UTF-8');
});

test('an AppImage registers itself once, with its path escaped', async () => {
  vi.stubEnv('APPIMAGE', '/opt/$100%.AppImage');
  // The one answer serves every command, so the query reports this app as the handler from the
  // beginning. Only the missing file makes the first start do the work.
  const run = printing('ostral.desktop\n');
  for (let start = 0; start < 2; start++)
    await ensureLinuxProtocolHandler({ platform: 'linux', isPackaged: true }, 'ostral', run);
  expect(readFileSync(join(homedir(), '.local/share/applications/ostral.desktop'), 'utf8')).toContain(
    'Exec="/opt/\\$100%%.AppImage" --no-sandbox %u',
  );
  // The first start queries, refreshes the index with the folder as its argument and sets the
  // default. The second finds the file unchanged and stops after its query.
  expect(run.mock.calls.map(([, [first]]) => first)).toEqual([
    'query',
    expect.any(String),
    'default',
    'query',
  ]);
});

test('a refused move to the Applications folder is explained', async () => {
  const host = createMemoryHost({ platform: 'darwin', isPackaged: true });
  // Two answers are queued in the order of the dialogs: the question first, then the warning about
  // the failed move.
  host.desktop.answerNextDialog('Move to Applications Folder');
  host.desktop.answerNextDialog('OK');
  await promptMoveToApplicationsFolder(
    { ...host, applicationsFolder: { containsApplication: () => false, moveApplication: () => false } },
    printing(''),
  );
  expect(JSON.stringify(host.desktop.shownDialogs)).toContain('was not moved');
});

test('thumbnails are served for attachments only', async () => {
  const session = join(getWorkspaces()[0]?.rootPath ?? '', 'sessions/s1');
  mkdirSync(join(session, 'attachments'), { recursive: true });
  const picture = sharp({ create: { width: 200, height: 100, channels: 3, background: 'red' } });
  for (const name of ['attachments/a.png', 'private.png']) await picture.toFile(join(session, name));
  // The link lies in the attachments folder but leads back to the session, so private.png gets a
  // path that looks like an attachment.
  linkFolder(session, join(session, 'attachments/link'));
  writeFiles(session, { 'attachments/a.txt': '' });
  const get = (name: string) =>
    createThumbnailHandler({})(`thumbnail://t/${encodeURIComponent(join(session, name))}`);

  // The picture of 200 by 100 comes out as a square.
  expect(await sharp(await (await get('attachments/a.png')).bytes()).metadata()).toMatchObject({
    width: 64,
    height: 64,
  });
  const refused = await Promise.all(
    ['private.png', 'attachments/link/private.png', 'attachments/a.txt'].map(get),
  );
  // The two ways to the private picture are forbidden, the one through the link included. The text
  // file may be asked for but has no thumbnail, hence 404.
  expect(refused.map(({ status }) => status)).toEqual([403, 403, 404]);
});

test('the thumbnail of an attached picture shows what was sent, whatever has taken its name', async () => {
  const root = getWorkspaces()[0]?.rootPath ?? '';
  const own = join(homedir(), 'a.png');
  // A single colour for each picture lets the dominant colour tell which of them was served.
  const paint = (background: string) =>
    sharp({ create: { width: 90, height: 90, channels: 3, background } }).png();
  await paint('blue').toFile(own);
  // The user's file is blue, while the bytes passed as sent are red.
  const { storedPath } = attachPicture(root, own, await paint('red').toBuffer());
  const thumbnail = await createThumbnailHandler({})(`thumbnail://t/${encodeURIComponent(storedPath)}`);
  // sharp counts colours in steps of 16 and reports the middle of a step: full red, 255, reads
  // 248, and no blue reads 8. A blue thumbnail would have these two swapped.
  expect((await sharp(await thumbnail.bytes()).stats()).dominant).toMatchObject({ r: 248, b: 8 });
});
