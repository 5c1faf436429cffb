import { createSdkMcpServer, tool } from '@ostral/claude-agent-sdk/tools';
import { quoteText } from '@ostral/core/text/quoted-text';
import { z } from 'zod';
import { loadPreferences, updatePreferences } from '../config/preferences';
import { getSessionScopedToolCallbacks } from '../session-tools/session-scoped-tool-callbacks';

const DESCRIPTION =
  'Store user preferences whenever you learn something worth remembering for future conversations: their name, time zone, location, preferred language or other relevant notes. Update only fields that you have confirmed; never guess.';

const field = (description: string) => z.string().optional().describe(description);

const inputShape = {
  name: field('The name the user prefers, or how they want to be addressed'),
  timezone: field('The user\'s time zone as an IANA name, such as "America/New_York" or "Europe/London"'),
  city: field("The user's city"),
  region: field("The user's state, region or province"),
  country: field("The user's country"),
  language: field('The language the user prefers for responses'),
  notes: field(
    'Further notes worth remembering. Replaces any notes stored before, so repeat those that still hold.',
  ),
};

type PreferencesInput = Partial<Record<keyof typeof inputShape, string>>;

function filledIn(input: PreferencesInput, keys: Array<keyof PreferencesInput>): PreferencesInput {
  return Object.fromEntries(keys.filter((key) => input[key]).map((key) => [key, input[key]]));
}

/** The user or another chat may have stored notes that this conversation has never seen. */
function describeLostNotes(notes: string | undefined): string {
  const lost = loadPreferences()
    .notes?.split('\n')
    .filter((line) => line.trim() && !notes?.includes(line.trim()));
  return notes && lost?.length
    ? `\nThe new notes replaced these. If any still hold, store the new notes again together with them:\n${quoteText(lost.join('\n'))}`
    : '';
}

export function handleUpdatePreferences(input: PreferencesInput): string {
  const updates = filledIn(input, ['name', 'timezone', 'language', 'notes']);
  const location = filledIn(input, ['city', 'region', 'country']);
  const locationFields = Object.keys(location).map((part) => `location.${part}`);
  const fields = [...Object.keys(updates), ...locationFields];
  if (fields.length === 0) return 'No preferences were updated (no valid fields provided)';
  const lostNotes = describeLostNotes(updates.notes);
  updatePreferences({ ...updates, ...(locationFields.length > 0 && { location }) });
  return `Updated user preferences: ${fields.join(', ')}${lostNotes}`;
}

export function createPreferencesServer(sessionId: string) {
  const updateTool = tool('update_user_preferences', DESCRIPTION, inputShape, async (input) => {
    try {
      const text = handleUpdatePreferences(input);
      getSessionScopedToolCallbacks(sessionId)?.onPreferencesStored?.();
      return { content: [{ type: 'text', text }] };
    } catch (error) {
      const message = error instanceof Error ? error.message : 'Unknown error';
      return { content: [{ type: 'text', text: `Failed to update preferences: ${message}` }], isError: true };
    }
  });
  return createSdkMcpServer({ name: 'preferences', version: '1.0.0', alwaysLoad: true, tools: [updateTool] });
}
