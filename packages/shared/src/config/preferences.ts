import { existsSync } from 'node:fs';
import type { UserPreferences } from '@ostral/core/config/user-preferences';
import { isRecord } from '@ostral/core/json/is-record';
import { fieldsOf } from '@ostral/core/json/loose-values';
import { z } from 'zod';
import { getPreferencesPath } from './config-dir';
import { ensureConfigDir } from './ensure-config-dir';
import { readSettingsFile, writeSettingsFile } from './settings-file';

type Members = Record<string, unknown>;

const optionalText = z.string().optional();

export const userPreferencesSchema = z.object({
  name: optionalText,
  timezone: optionalText,
  location: z.object({ city: optionalText, region: optionalText, country: optionalText }).optional(),
  language: optionalText,
  notes: optionalText,
  sentViaOstralEnabled: z.boolean().optional(),
  diffViewer: z
    .object({
      diffStyle: z.enum(['unified', 'split']).optional(),
      disableBackground: z.boolean().optional(),
    })
    .optional(),
  updatedAt: z.int().min(0).optional(),
}) satisfies z.ZodType<UserPreferences>;

/** Everything in the file, also what this version does not know. Empty when it is missing or unreadable. */
function readMembers(): Members {
  const { communicationsGuidance, ...members } = readSettingsFile(getPreferencesPath()) ?? {};
  // The sign-off used to be a free text, switched off by emptying it.
  return communicationsGuidance === undefined
    ? members
    : { ...members, sentViaOstralEnabled: communicationsGuidance !== '' };
}

/** False for a file that is there but is no JSON object. */
export function arePreferencesReadable(): boolean {
  return readSettingsFile(getPreferencesPath()) !== null || !existsSync(getPreferencesPath());
}

function malformedIn(members: Members): Set<string> {
  const issues = userPreferencesSchema.safeParse(members).error?.issues ?? [];
  return new Set(issues.map(({ path: [member] }) => String(member)));
}

/** A member of the wrong type reads as absent. */
export function loadPreferences(): UserPreferences {
  const members = readMembers();
  const malformed = malformedIn(members);
  return Object.fromEntries(Object.entries(members).filter(([member]) => !malformed.has(member)));
}

/** Objects are merged member by member. What was emptied goes. */
function withChanges(members: Members, changes: Members): Members {
  const changed = { ...members };
  for (const [key, change] of Object.entries(changes)) {
    const value = isRecord(change) ? withChanges(fieldsOf(members[key]), change) : change;
    if (value === '' || (isRecord(value) && Object.keys(value).length === 0)) delete changed[key];
    else changed[key] = value;
  }
  return changed;
}

/** Saves the given members and keeps all others. One that could not be read begins anew, and a copy of the file is kept. */
export function updatePreferences(changes: UserPreferences): void {
  const members = readMembers();
  const replaced = [...malformedIn(members)].filter((member) => Object.hasOwn(changes, member));
  for (const member of replaced) delete members[member];
  const { sentViaOstralEnabled, ...changed } = withChanges(members, { ...changes });
  ensureConfigDir();
  const preferences = {
    ...changed,
    // On is the default.
    ...(sentViaOstralEnabled !== true && { sentViaOstralEnabled }),
    updatedAt: Date.now(),
  };
  writeSettingsFile(getPreferencesPath(), preferences, () => replaced.length === 0);
}
