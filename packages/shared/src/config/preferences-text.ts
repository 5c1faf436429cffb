import type { UserLocation } from '@ostral/core/config/user-preferences';
import { getPreferencesPath } from './config-dir';
import { loadPreferences } from './preferences';

export const SENT_VIA_OSTRAL_GUIDANCE = [
  'When you compose an email (Gmail, Outlook), always end the body with "_Sent via Ostral_" in Markdown italics (underscore syntax, exactly that form), on its own line after a blank line.',
  "End a long Slack message (three or more paragraphs) with the same italic sign-off, in Slack's underscore syntax.",
  'Add no sign-off to short messages, or on iMessage, WhatsApp and other messaging platforms.',
].join('\n');

function formatLocation(location?: UserLocation): string {
  return [location?.city, location?.region, location?.country].filter(Boolean).join(', ');
}

/** The section of the system prompt that says who the user is; empty when there is nothing to say. */
export function formatPreferencesForPrompt(): string {
  const { name, timezone, location, language, notes, sentViaOstralEnabled } = loadPreferences();
  const signsOff = sentViaOstralEnabled !== false;
  if (!(signsOff || name || timezone || location || language || notes)) return '';

  const place = formatLocation(location);
  const lines = ['## User Preferences - User has explicitly set these preferences, so adhere to them', ''];
  if (name) lines.push(`- Name: ${name}`);
  if (timezone) lines.push(`- Timezone: ${timezone}`);
  if (place) lines.push(`- Location: ${place}`);
  if (language) lines.push(`- Preferred language: ${language}`);
  if (signsOff) lines.push('', '### Communications', SENT_VIA_OSTRAL_GUIDANCE);
  if (notes) lines.push('', '### Notes about this user', notes);
  return `${lines.join('\n')}\n`;
}

/** A Markdown summary to show to the user. */
export function formatPreferencesDisplay(): string {
  const { name, timezone, location, language, notes, sentViaOstralEnabled, updatedAt } = loadPreferences();
  const signsOff = sentViaOstralEnabled !== false;
  const fields = { Name: name, Timezone: timezone, Location: formatLocation(location), Language: language };

  const lines = [
    '**Your Preferences**',
    '',
    'Your preferences help personalise your experience. The assistant uses these to provide more relevant responses (e.g., timezone for scheduling, language for communication).',
    '',
  ];
  if (signsOff || notes || Object.values(fields).some(Boolean)) {
    for (const [label, value] of Object.entries(fields)) lines.push(`- ${label}: ${value || '(not set)'}`);
    lines.push(`- Sent via Ostral: ${signsOff ? 'Enabled' : 'Disabled'}`);
    if (notes) lines.push('', '**Notes**', notes);
    if (updatedAt) lines.push('', `_Last updated: ${new Date(updatedAt).toLocaleString()}_`);
  } else {
    lines.push('**Status:** Nothing saved yet.');
  }
  lines.push(
    '',
    `**How to update:** Just tell the assistant (e.g., "My name is Alex" or "I'm in London, GMT timezone").`,
    `**Config file:** \`${getPreferencesPath()}\``,
  );
  return lines.join('\n');
}
