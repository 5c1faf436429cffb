/*
 * Runs the session file service on real temporary folders: references that must not be followed,
 * simultaneous writers, the cleaning of names, and attachments that lie outside the session. What
 * createSession returns is spread into the calls as the session's location, with its folder used
 * to lay out files.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isSensitivePath } from '@ostral/shared/paths/sensitive-paths';
import { ensureSessionDir } from '@ostral/shared/sessions/session-paths';
import { linkFolder } from '@ostral/testkit/link-folder';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { sessionFileAttachmentService as files } from './session-file-attachment-service';
import { sanitizeSessionAttachmentFilename } from './session-file-names';

/** The workspace is reached through a link, as the temporary folder of macOS is. */
function createSession() {
  const workspaceRootPath = join(tempDir(), 'link');
  linkFolder(tempDir(), workspaceRootPath);
  return { workspaceRootPath, sessionId: 's1', folder: ensureSessionDir(workspaceRootPath, 's1') };
}

test.each([
  ['attachments/../session.ostral.json', 'invalid_ref'],
  ['attachments/escape/private.txt', 'access_denied'],
  ['attachments/missing.txt', 'file_missing'],
])('%s gives %s', async (ref, error) => {
  const session = createSession();
  writeFileSync(join(session.folder, 'downloads/private.txt'), 'x');
  // The link stays within the session and its target exists, yet access is denied: a reference is
  // held to its own folder, here attachments, and not to the session as a whole.
  linkFolder(join(session.folder, 'downloads'), join(session.folder, 'attachments/escape'));
  expect(await files.readSessionAttachment({ ...session, ref })).toEqual({ ok: false, error });
});

test('simultaneous writers of one name each get a file', async () => {
  const session = createSession();
  const results = await Promise.all(
    ['a', 'b', 'c'].map((content) =>
      files.createSessionAttachment({ ...session, name: 'report.pdf', content }),
    ),
  );
  // Which writer gets which name is left to chance, hence the sorting. A failed result would show
  // up as false.
  expect(results.map((result) => result.ok && result.name).sort()).toEqual([
    'report-2.pdf',
    'report-3.pdf',
    'report.pdf',
  ]);
});

// The last two rows show that length counts in UTF-8 bytes and that the ending survives: 211 + 4
// makes 215, and 70 characters of three bytes + 4 make 214, where one more would make 217.
test.each([
  ['../../etc/passwd', '_._etc_passwd'],
  [' . .', 'unnamed'],
  ['a\u0000<b>.txt', 'a_b_.txt'],
  [`${'報'.repeat(90)}.pdf`, `${'報'.repeat(70)}.pdf`],
  [`${'a'.repeat(240)}.pdf`, `${'a'.repeat(211)}.pdf`],
])('%j is stored as %j', (name, stored) => {
  expect(sanitizeSessionAttachmentFilename(name)).toBe(stored);
});

test('an attachment stored elsewhere is copied in, unless it holds secrets', async () => {
  const session = createSession();
  const prepare = (storedPath: string) => {
    writeFileSync(storedPath, 'x');
    return files.prepareStoredAttachmentForModel({
      ...session,
      attachment: { id: '1', type: 'text', name: 'Mine', mimeType: '', size: 1, storedPath },
    });
  };
  // A file in one of the session's folders is referred to where it lies, without a copy.
  expect(await prepare(join(session.folder, 'data/in.txt'))).toMatchObject({
    attachment: { ref: 'data/in.txt', name: 'Mine' },
  });
  expect(await prepare(join(tempDir(), 'out.txt'))).toMatchObject({
    attachment: { ref: 'attachments/out.txt' },
  });
  expect(await prepare(join(tempDir(), '.env'))).toMatchObject({ error: 'access_denied' });
  expect(isSensitivePath('C:\\Users\\ada\\.ssh\\id_rsa')).toBe(true);
});
