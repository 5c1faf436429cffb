/*
 * Gives agents a tool that stores what they learn about the user. A call loads the stored
 * preferences, lets the agent's known records refuse the change, and only then writes the
 * filled-in fields. The input is flat while the store nests the place under `location`, so the
 * handler and the tool each convert between the two.
 */
import { createSdkMcpServer, tool } from '@ostral/claude-agent-sdk/tools';
import { z } from 'zod';
import { loadPreferences, updatePreferences } from '../config/preferences';
import { toolsOfEachAgent } from '../session-tools/each-agent';
import type { KnownRecords } from '../session-tools/known-records';
import { errorResult, textResult } from '../session-tools/tool-result';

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

/**
 * Follows the keys of `inputShape`, but the two key lists in handleUpdatePreferences do not: a new
 * field has to be added there too, or it is dropped.
 */
type PreferencesInput = Partial<Record<keyof typeof inputShape, string>>;

/** An empty text changes nothing. */
function filledIn(
  input: PreferencesInput,
  keys: readonly string[] = Object.keys(inputShape),
): PreferencesInput {
  return Object.fromEntries(Object.entries(input).filter(([key, text]) => text && keys.includes(key)));
}

export function handleUpdatePreferences(input: PreferencesInput): string {
  // For language 'French', city 'Rome' and empty notes, `updates` holds the language, `location`
  // the city, and the answer names `language, location.city`. The stored notes are not part of the
  // update.
  const updates = filledIn(input, ['name', 'timezone', 'language', 'notes']);
  const location = filledIn(input, ['city', 'region', 'country']);
  const locationFields = Object.keys(location).map((part) => `location.${part}`);
  const fields = [...Object.keys(updates), ...locationFields];
  if (fields.length === 0) return 'No preferences were updated (no valid fields provided)';
  // The key `location` is left out when no part of it was given, instead of passing an empty
  // object.
  updatePreferences({ ...updates, ...(locationFields.length > 0 && { location }) });
  return `Updated user preferences: ${fields.join(', ')}`;
}

function createPreferencesTool(known: KnownRecords) {
  return tool('update_user_preferences', DESCRIPTION, inputShape, async (input) => {
    try {
      // Flattens the stored record to the shape of the input, so that both can be compared field
      // by field.
      const { location, ...preferences } = loadPreferences();
      // Each time, since the answer to a change does not repeat the notes that the next one would replace.
      const refusal = known.refuse('preferences', { ...preferences, ...location }, filledIn(input));
      // A refusal goes back as an ordinary text result, and nothing has been stored by then.
      if (refusal) return textResult(refusal);
      return textResult(handleUpdatePreferences(input));
    } catch (error) {
      // A failed load or write reaches the agent as an error result instead of an exception.
      const message = error instanceof Error ? error.message : 'Unknown error';
      return errorResult(`Failed to update preferences: ${message}`);
    }
  });
}

export function createPreferencesServer() {
  const tools = toolsOfEachAgent((known) => [createPreferencesTool(known)]);
  return createSdkMcpServer({ name: 'preferences', version: '1.0.0', alwaysLoad: true, tools });
}
