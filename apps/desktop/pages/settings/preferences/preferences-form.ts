/*
 * Translates between the text of the preferences file and a flat form state. Reading lifts city
 * and country out of the nested location; writing parses the given text again, applies the changed
 * fields and returns new text with a fresh timestamp.
 */
import { isRecord } from '@ostral/core/json/is-record';
import { textOf } from '@ostral/core/json/loose-values';

/** The part of the page that lives in the preferences file. */
export interface PreferencesFormState {
  name: string;
  timezone: string;
  language: string;
  city: string;
  country: string;
  notes: string;
  sentViaOstral: boolean;
}

/**
 * Text that isn't valid JSON, or whose top level isn't a record, counts as an empty file, so
 * callers have no failure to handle.
 */
function parseFile(content: string): Record<string, unknown> {
  try {
    const file: unknown = JSON.parse(content);
    return isRecord(file) ? file : {};
  } catch {
    return {};
  }
}

export function parsePreferencesForm(content: string): PreferencesFormState {
  const file = parseFile(content);
  const location = isRecord(file.location) ? file.location : {};
  return {
    name: textOf(file.name),
    timezone: textOf(file.timezone),
    language: textOf(file.language),
    city: textOf(location.city),
    country: textOf(location.country),
    notes: textOf(file.notes),
    sentViaOstral: file.sentViaOstralEnabled !== false,
  };
}

export const emptyPreferencesForm = parsePreferencesForm('{}');

/** The file with the changed fields applied. It has other writers, so everything else stays as it is. */
export function applyPreferenceChanges(content: string, changes: Partial<PreferencesFormState>): string {
  const file = parseFile(content);
  const location = isRecord(file.location) ? file.location : {};
  for (const [field, value] of Object.entries(changes)) {
    // On is stored as absence, matching the reader's test against false. Emptied text also becomes
    // undefined, which JSON.stringify leaves out, so the key disappears from the file.
    if (field === 'sentViaOstral') file.sentViaOstralEnabled = value ? undefined : false;
    else (field === 'city' || field === 'country' ? location : file)[field] = value || undefined;
  }
  // Clearing the city when no country is stored leaves nothing but undefined values, and the
  // location is then dropped instead of being written as {}.
  const hasLocation = Object.values(location).some((value) => value !== undefined);
  return JSON.stringify(
    { ...file, location: hasLocation ? location : undefined, updatedAt: Date.now() },
    null,
    2,
  );
}
