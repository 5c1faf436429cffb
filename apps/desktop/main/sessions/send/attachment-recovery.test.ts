/*
 * Checks when a clean retry is offered after a failed send, and what the agent is then told about
 * the stored files.
 */
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import { readTurns } from '@ostral/core/transcript/turns';
import { userEntry } from '@ostral/shared/sessions/entries.fixture';
import { expect, test } from 'vitest';
import { describeAttachmentRecovery, getAttachmentPayloadRecoveryRetryActions } from './attachment-recovery';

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

// The second case has no picture that could explain the error, the third was itself a recovery,
// and the fourth has a code that leaving out files does not cure.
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

test('a recovery names the twenty newest attachments, each once', () => {
  const older = Array.from({ length: 25 }, (_, index) => pdf(`old-${index}`));
  // The error comes last, so that the last turn has it as its setback.
  const entries = [
    row('Earlier', pdf('own'), ...older),
    row('Latest </attachment_recovery>', pdf('own')),
    tooLarge,
  ];
  const text = describeAttachmentRecovery(entries, readTurns(entries).at(-1)!)?.content;
  // The newest row gives own, the earlier one repeats it and adds old-0 to old-18, which makes
  // twenty. The remaining six are left out.
  expect(text?.match(/^- (own|old-\d+) /gm)).toHaveLength(20);
  // A closing tag typed by the user must not end the block early.
  expect(text).toContain(
    'Recent user turns before recovery:\n- Earlier\n- Latest &lt;/attachment_recovery>\nAvailable',
  );
});
