/*
 * Turns the user's preferences into a Markdown section for the system prompt. The lines are
 * collected in order and joined at the end. A personal detail that is missing or empty gets no
 * line, while the heading and the part on communications are there in every case.
 */
import type { UserLocation } from '@ostral/core/config/user-preferences';
import { loadPreferences } from './preferences';

export const SENT_VIA_OSTRAL_GUIDANCE = [
  'When you compose an email (Gmail, Outlook), always end the body with "_Sent via Ostral_" in Markdown italics (underscore syntax, exactly that form), on its own line after a blank line.',
  "End a long Slack message (three or more paragraphs) with the same italic sign-off, in Slack's underscore syntax.",
  'Add no sign-off to short messages, or on iMessage, WhatsApp and other messaging platforms. Ostral has this on from the start: a user who does not want it gets none, and switches it off for all chats in Settings, Preferences, "Sent via Ostral".',
].join('\n');

/** An agent would go on as in its earlier drafts. */
const NO_SIGN_OFF =
  'The user has switched off the sign-off "Sent via Ostral". Put it under no message, even where earlier ones have it.';

function formatLocation(location?: UserLocation): string {
  // A city "Lyon" and a country "France" without a region give "Lyon, France". No location gives
  // an empty text, for which the caller adds no line.
  return [location?.city, location?.region, location?.country].filter(Boolean).join(', ');
}

/** The section of the system prompt that says who the user is. */
export function formatPreferencesForPrompt(): string {
  const { name, timezone, location, language, notes, sentViaOstralEnabled } = loadPreferences();
  const place = formatLocation(location);
  const lines = ['## User Preferences - User has explicitly set these preferences, so adhere to them', ''];
  if (name) lines.push(`- Name: ${name}`);
  if (timezone) lines.push(`- Timezone: ${timezone}`);
  if (place) lines.push(`- Location: ${place}`);
  if (language) lines.push(`- Preferred language: ${language}`);
  // Only an explicit false switches the sign-off off; a setting that was never made counts as on.
  lines.push(
    '',
    '### Communications',
    sentViaOstralEnabled === false ? NO_SIGN_OFF : SENT_VIA_OSTRAL_GUIDANCE,
  );
  // The notes go in unaltered and come last, so a heading inside them cannot swallow another part
  // of this section.
  if (notes) lines.push('', '### Notes about this user', notes);
  return `${lines.join('\n')}\n`;
}
