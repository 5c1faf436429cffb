/*
 * Tables of examples for rules that several modules keep: stored events, mail attachments, older
 * mail params, WhatsApp ids, card titles and failed sends. Where a schema is tested, the parse
 * must not throw, and its first issue or its data is compared. There, undefined stands for no
 * issue or no destination.
 */
import { AttachmentId } from '@ostral/ids/kinds';
import { expect, test } from 'vitest';
import { createdPayload, statusChangedPayload } from './events';
import { emailAttachmentsSchema } from './params/attachments';
import { gmailSendParamsSchema } from './params/email';
import { normalizeWhatsappRecipientId, rejectInvalidWhatsappChatId } from './params/whatsapp-target';
import { messagingPresentation } from './presentation';
import { mayHaveGoneOut } from './send-error';

test.each([
  [createdPayload, { status: 'pending' }, 'created payload requires the params key'],
  [
    createdPayload,
    { status: 'awaiting_auth', params: null },
    'I7: status=awaiting_auth requires accountSlug on the created event',
  ],
  [createdPayload, { status: 'pending', params: null, awaitWindowHours: 720 }, undefined],
  [
    statusChangedPayload,
    { status: 'executed', sendError: { class: 'unknown' } },
    'sendError only valid when status === "failed"',
  ],
  [
    statusChangedPayload,
    { status: 'pending', sendResult: {} },
    'sendResult only valid when status === "executed"',
  ],
])('event payload %#', (schema, payload, message) => {
  // Only the first issue counts. A payload that passes has no error, so the chain ends in
  // undefined, as the third row expects.
  expect(schema.safeParse(payload).error?.issues[0]?.message).toBe(message);
});

// The size limit is inclusive and counts all files together: 2,621,440 bytes pass alone, but the
// empty second entry adds the default of 1 byte, and 2,621,441 are refused.
test.each([
  [[{ sizeBytes: 2_621_440 }], undefined],
  [[{ sizeBytes: 2_621_440 }, {}], 'attachments exceed total size limit'],
  [[{ filename: 'a\nb' }], 'filename must not contain control characters'],
  [[{ mimeType: 'text/plain; charset=utf-8' }], 'mimeType must be a bare type/subtype'],
])('mail attachments %j', (files, message) => {
  // Valid defaults come first and the row's own fields last, so a refusal can only come from what
  // the row sets.
  const refs = files.map((file) => ({
    id: AttachmentId.create(),
    filename: 'a',
    mimeType: 'application/vnd.ms-excel',
    sizeBytes: 1,
    ...file,
  }));
  expect(emailAttachmentsSchema.safeParse(refs).error?.issues[0]?.message).toBe(message);
});

// A message id makes a reply and drops the written recipient. The line breaks in the first subject
// shrink to one space, so "Bcc:" stays part of the subject. In the second row the quoted name
// holds an address and is left out, while Cy keeps his, with the no-break spaces trimmed.
test.each([
  [
    { to: ' bo@example.com', subject: 'Hi\r\n\nBcc: eve@example.com ' },
    { mode: 'new_thread', to: 'bo@example.com', subject: 'Hi Bcc: eve@example.com' },
  ],
  [
    { to: '"Bo <bo@example.com>, Inc" B <eve@example.com>; Cy\u00a0 \u00a0 <cy@example.com>', subject: 'Hi' },
    { mode: 'new_thread', to: 'eve@example.com, Cy <cy@example.com>', subject: 'Hi' },
  ],
  [
    { to: 'bo@example.com', messageId: ' m1 ' },
    { mode: 'reply', messageId: 'm1' },
  ],
  [{ to: 'bo@example.com' }, undefined],
  [{ destination: null, messageId: 'm1' }, undefined],
])('the older mail params %j', (stored, destination) => {
  expect(gmailSendParamsSchema.safeParse(stored).data?.destination).toEqual(destination);
});

test('a WhatsApp number or address is not a chat id', () => {
  for (const written of [' +14155550123', '+1 (415) 555-0123', '001 415 555 0123'])
    expect(normalizeWhatsappRecipientId(written)).toBe('14155550123@s.whatsapp.net');
  // The "(0)" is dialled only within the country, so it is dropped after the country code.
  expect(normalizeWhatsappRecipientId('+44 (0)20 7946 0958')).toBe('442079460958@s.whatsapp.net');
  expect(rejectInvalidWhatsappChatId(' 1-2@g.us ')).toContain('group JID');
  // Null means accepted: bare digits pass.
  expect(rejectInvalidWhatsappChatId('123456')).toBeNull();
});

const to = (id: string, displayName?: string) => ({
  mode: 'new_conversation',
  recipients: [{ id, displayName }],
});

// A label from the context wins over the name in the params, which an iMessage card marks as
// unverified. Ids that nobody could read give "New message".
test.each([
  ['imessage_send', to('+14155550123', 'Bo'), null, 'Bo (unverified)'],
  ['imessage_send', to('+14155550123', 'Bo'), 'Robert', 'Robert'],
  ['imessage_send', { mode: 'existing_chat', chatId: 'iMessage;-;bo@example.com' }, null, 'New message'],
  ['whatsapp_send', to('14155550123@s.whatsapp.net'), null, '+14155550123'],
  ['slack_send', { mode: 'existing_chat', chatId: 'C1' }, null, 'New message'],
  ['slack_send', { mode: 'existing_chat', chatId: 'C1', label: 'Bo' }, '#launch', '#launch'],
  ['linkedin_invite', to('x', 'Bo'), null, 'Bo · Invitation'],
])('the title of a %s card to %j', (kind, destination, conversationLabel, title) => {
  expect(messagingPresentation(kind, { destination }, { messages: [], conversationLabel }).title).toBe(title);
});

// What counts is whether the service clearly refused. A 403 did, but a 502 or an unreadable answer
// can follow a send that went through.
test.each([
  ['channel_not_found', false],
  ['not_in_channel', false],
  ['Session timed out. Please log in to LinkedIn again.', false],
  ['Error 403: Quota exceeded', false],
  ['fetch failed', true],
  ['Failed with status code 502', true],
  ['invalid json response body, reason: Unexpected token <', true],
  ['Unexpected token <, "<html>" is not valid JSON', true],
  ['Output validation error: id is required', true],
])('a send that failed with "%s" may have gone out: %s', (message, expected) => {
  expect(mayHaveGoneOut({ class: 'vendor_rejected', message })).toBe(expected);
});
