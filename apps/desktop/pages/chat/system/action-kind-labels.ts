import { toDisplayTitle } from '@ostral/core/tools/tool-display-names';

const ACTION_KIND_LABELS = new Map(
  Object.entries({
    gmail_send: { display: 'Gmail', executed: 'Email Sent' },
    outlook_send: { display: 'Outlook', executed: 'Email Sent' },
    slack_send: { display: 'Slack', executed: 'Message Sent' },
    twitter_send: { display: 'X', executed: 'Message Sent' },
    whatsapp_send: { display: 'WhatsApp', executed: 'Message Sent' },
    telegram_send: { display: 'Telegram', executed: 'Message Sent' },
    instagram_send: { display: 'Instagram', executed: 'Message Sent' },
    imessage_send: { display: 'iMessage', executed: 'Message Sent' },
    linkedin_send: { display: 'LinkedIn', executed: 'Message Sent' },
    linkedin_invite: { display: 'LinkedIn', executed: 'Invite Sent' },
    phone_call: { display: 'Phone call', executed: 'Call Placed' },
    google_calendar_create_event: { display: 'Google Calendar', executed: 'Event Created' },
  }),
);

export function actionKindLabels(kind: string): { display: string; executed: string } {
  return ACTION_KIND_LABELS.get(kind) ?? { display: toDisplayTitle(kind), executed: 'Action Completed' };
}
