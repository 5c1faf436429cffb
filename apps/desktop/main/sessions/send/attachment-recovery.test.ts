import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import { userEntry } from '@ostral/shared/sessions/entries.fixture';
import { expect, test } from 'vitest';
import { deriveRetryInput, getAttachmentPayloadRecoveryRetryActions } from './attachment-recovery';

const pdf = (id: string): StoredAttachment => ({
  id,
  type: 'pdf',
  name: id,
  mimeType: 'application/pdf',
  size: 1,
  storedPath: `/${id}`,
});
const row = (text: string, ...attachments: StoredAttachment[]) => ({
  ...userEntry(text, text),
  ostral: { attachments },
});
const tooLarge: SessionEntry = {
  type: 'system',
  subtype: 'ostral_error',
  errorCode: 'request_too_large',
  message: '',
  uuid: 'e',
  session_id: 's',
};

test.each([
  ['request_too_large', {}, true],
  ['image_too_large', {}, false],
  ['request_too_large', { attachmentRecoveryAttempt: true }, false],
  ['rate_limited', {}, false],
])('%s after a PDF, sent with %j, offers a clean retry: %s', (code, options, isOffered) => {
  expect(getAttachmentPayloadRecoveryRetryActions(code, [row('Read', pdf('a'))], options) !== null).toBe(
    isOffered,
  );
});

test('a recovery sends the twenty newest attachments, each once, and a plain retry only its own', () => {
  const older = Array.from({ length: 25 }, (_, index) => pdf(`old-${index}`));
  const latest = row('Latest', pdf('own'));
  const entries = [row('Earlier', pdf('own'), ...older), latest];
  expect(deriveRetryInput(entries, latest)).toEqual({ message: 'Latest', storedAttachments: [pdf('own')] });

  const recovery = deriveRetryInput([...entries, tooLarge], latest);
  expect(recovery.storedAttachments).toEqual([pdf('own'), ...older.slice(0, 19)]);
  expect(recovery.recoveryBlock?.content).toContain(
    'Recent user turns before recovery:\n- Earlier\n- Latest\nAvailable',
  );
});
