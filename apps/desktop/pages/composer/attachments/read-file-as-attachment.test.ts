/*
 * Checks that a dropped file's content is replaced by a reference once the main process has kept
 * it, and stays in the attachment otherwise.
 */
import { fail, ok } from '@ostral/contract/envelope';
import { expect, test, vi } from 'vitest';
import { installMainProcess } from '../../stores/main-process.fixture';
import { readFileAsAttachment } from './read-file-as-attachment';

test('the content of a dropped file crosses to the main process once, and stays here only if it cannot be kept', async () => {
  // One answer for two calls: the first read is kept, the second finds the list empty and gets the
  // failure.
  const answers = [ok('kept')];
  const generateThumbnail = vi.fn(async () => 'small');
  installMainProcess(
    { 'session.keepDraftFile': () => answers.shift() ?? fail('internal', 'Disk full') },
    { generateThumbnail },
  );
  const photo = new File(['Content'], 'a.png', { type: 'image/png' });
  const described = { type: 'image', name: 'a.png', path: 'a.png', mimeType: 'image/png', size: 7 };
  expect(await readFileAsAttachment(photo)).toEqual({
    ...described,
    keptAs: 'kept',
    thumbnailBase64: 'small',
  });
  expect(generateThumbnail).toHaveBeenCalledWith('kept', 'image/png');
  // Without a kept file no thumbnail is asked for, so none is expected here.
  expect(await readFileAsAttachment(photo)).toEqual({ ...described, base64: btoa('Content') });
});
