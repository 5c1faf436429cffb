/*
 * Checks the header that describeSent writes for mails, chats and calendar events that have gone
 * out.
 */
import { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';
import { expect, test } from 'vitest';
import type { ActionCard, CardContext, CardParams } from './action-card';
import { fallbackPresentation } from './presentation';
import { describeSent } from './sent-text';

/**
 * A sent card with neither account nor error, so that a row states only its kind, params and
 * context.
 */
function card(kind: string, params: CardParams, context: CardContext | null = null): ActionCard {
  return {
    id: ActionCardId.create(),
    workspaceId: WorkspaceId.create(),
    sessionId: null,
    kind,
    status: 'executed',
    params,
    context,
    accountSlug: null,
    sendError: null,
    createdAt: new Date(0),
    latestEventCreatedAt: new Date(0),
    presentation: fallbackPresentation(kind),
  };
}

const toBo = { mode: 'new_conversation', recipients: [{ id: '14155550123', displayName: 'Bo' }] };
const confirmed = { messages: [], conversationLabel: 'Robert' };

// The same recipient loses the "(unverified)" once the context names the conversation. The end
// date of a whole-day event is exclusive: one that ends on 2026-06-01 has 2026-05-31 as its last
// day.
test.each([
  [
    card('gmail_send', { destination: { mode: 'reply', messageId: 'm' }, replyAddressees: 'bo@example.com' }),
    'From: Work\nTo: bo@example.com',
  ],
  [card('whatsapp_send', { destination: toBo }), 'From: Work\nTo: Bo (unverified) <+14155550123>'],
  [card('whatsapp_send', { destination: toBo }, confirmed), 'From: Work\nTo: Robert <+14155550123>'],
  [
    card('google_calendar_create_event', { start_time: '2026-05-04T12:00', attendees: ['bo@example.com'] }),
    'From: Work\nStart: 2026-05-04T12:00\nGuests: bo@example.com',
  ],
  [
    card('google_calendar_create_event', { start_time: '2026-05-29', end_time: '2026-06-01' }),
    'From: Work\nStart: 2026-05-29\nLast day: 2026-05-31',
  ],
])('says from where and to whom a card went, %#', (sent, header) => {
  // The whole result is compared, so a message that turned up beside the header would fail the
  // row.
  expect(describeSent(sent, 'Work')).toEqual({ header });
});
