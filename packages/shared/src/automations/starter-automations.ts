/*
 * Brings a workspace's starter automations in line with the bundled templates. Seeding loads the
 * definitions and the marker, sends them as one value through three steps that remove, update and
 * add, and writes back only what differs. The steps themselves write nothing, so an error in one
 * of them leaves both files as they were.
 */
import { randomUUID } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { Automation } from '@ostral/core/automations/automation';
import { newAutomation } from '@ostral/core/automations/automation-changes';
import {
  type CreateAutomationInput,
  parseCreateAutomationInput,
} from '@ostral/core/automations/automation-input';
import { getSystemTimezone } from '@ostral/core/automations/cron-schedule';
import { z } from 'zod';
import { atomicWriteFileSync } from '../files/atomic-write';
import { readJsonFileSync } from '../files/read-json';
import { debug } from '../logging/debug';
import { getBundledAssetsDir } from '../paths/bundled-assets';
import { loadAutomations, saveAutomationConfig } from './automation-files';

/** Lists the slugs that the workspace has received, so that a starter the user deleted stays away, and the updates. */
const MARKER_FILE = '.starter-seeded-automations';

/**
 * A slug has a row for each name its automation may bear.
 */
const RETIRED_STARTER_AUTOMATIONS = [
  { slug: 'end-of-day-checkin', name: 'End of Day Check-in' },
  { slug: 'daily-memory-review', name: 'Daily Memory Review' },
  { slug: 'daily-memory-review', name: 'Weekly Memory Review' },
];

/**
 * The update key is stored in the marker beside the slugs. Altering it here would make the update
 * due again in every workspace.
 */
const UPDATED_STARTER_AUTOMATIONS = [
  {
    slug: 'memory-review',
    update: 'memory-review:renamed',
    name: 'Weekly Memory Review',
    changes: {
      name: 'Memory Review',
      cron: '0 15 * * 5',
      description:
        "Review the week's sessions, extract learnings, organize memory. Runs unattended Friday 3 PM and can read session history across workspaces while writing memory updates.",
    },
  },
];

interface Seeded {
  automations: Automation[];
  /**
   * Holds slugs and update keys alike.
   */
  received: string[];
}

const hasSameName = (a: { name: string }, b: { name: string }) =>
  a.name.toLowerCase() === b.name.toLowerCase();

/** One that the user has switched on or changed is theirs, whatever becomes of the starter. */
const isStill = (starter: { name: string }, automation: Automation) =>
  hasSameName(starter, automation) && automation.updatedAt === automation.createdAt;

/**
 * A missing or unreadable marker counts as empty. The starters are then offered again, and only an
 * automation of the same name holds one back.
 */
function readMarker(path: string): string[] {
  try {
    return z.array(z.string()).parse(readJsonFileSync(path));
  } catch {
    return [];
  }
}

/**
 * A broken template costs only its own starter. The slug is not marked as received, so a later
 * seeding tries it again.
 */
function readTemplate(path: string): CreateAutomationInput | undefined {
  try {
    return parseCreateAutomationInput(readJsonFileSync(path));
  } catch (error) {
    debug(`[automations] Failed to parse bundled template: ${basename(path)}`, error);
    return undefined;
  }
}

function removeRetiredStarters({ automations, received }: Seeded): Seeded {
  // Only starters that this workspace received are considered, so a user's own automation with a
  // retired name stays where that starter never arrived.
  const retired = RETIRED_STARTER_AUTOMATIONS.filter(({ slug }) => received.includes(slug));
  const kept = automations.filter((automation) => !retired.some((row) => isStill(row, automation)));
  if (kept.length < automations.length) debug('[automations] Removed retired starter automations');
  return {
    automations: kept,
    received: received.filter((slug) => !retired.some((row) => row.slug === slug)),
  };
}

/** Each update is made once, since a user may later give an automation of their own the old name. */
function updateChangedStarters({ automations, received }: Seeded): Seeded {
  // Every due update is noted at the end, even one that changes nothing here. It is applied only
  // if the starter was received and no automation has the new name yet.
  const due = UPDATED_STARTER_AUTOMATIONS.filter(({ update }) => !received.includes(update));
  const rows = due.filter(
    ({ slug, changes }) =>
      received.includes(slug) && !automations.some((automation) => hasSameName(automation, changes)),
  );
  const updated = automations.map((automation) => {
    const row = rows.find((candidate) => isStill(candidate, automation));
    if (!row) return automation;
    debug('[automations] Updated changed starter automations');
    // The id, prompt and enabled flag survive, since the changes cover only name, cron and
    // description.
    return { ...automation, ...row.changes, updatedAt: Date.now() };
  });
  return { automations: updated, received: [...received, ...due.map(({ update }) => update)] };
}

function addNewStarters(seeded: Seeded): Seeded {
  const folder = getBundledAssetsDir('starter-automations');
  // Nothing is marked as received here, so the starters can still come once the folder is found.
  if (!folder) return seeded;
  const automations = [...seeded.automations];
  const received = [...seeded.received];
  for (const file of readdirSync(folder).filter((name) => name.endsWith('.json'))) {
    const slug = basename(file, '.json');
    const template = received.includes(slug) ? undefined : readTemplate(join(folder, file));
    if (!template) continue;
    // Marked even when the name is taken. Otherwise the starter would appear as soon as the user
    // renamed or deleted the automation that has its name.
    received.push(slug);
    if (!automations.some((automation) => hasSameName(automation, template)))
      automations.push(
        newAutomation(randomUUID(), { ...template, timezone: getSystemTimezone() }, Date.now()),
      );
  }
  if (received.length > seeded.received.length) debug('[automations] Seeded new starter automations');
  return { automations, received };
}

/** Never throws. A definitions file that cannot be read is left as it is, and the next seeding tries again. */
export function seedStarterAutomations(workspaceRoot: string): void {
  const markerPath = join(workspaceRoot, MARKER_FILE);
  try {
    const before = { automations: loadAutomations(workspaceRoot), received: readMarker(markerPath) };
    // Removal comes first, so that an unchanged "Weekly Memory Review" from the retired
    // daily-memory-review is gone before the rename looks for that name. Adding comes last and
    // compares names with what the other two steps left.
    const after = addNewStarters(updateChangedStarters(removeRetiredStarters(before)));
    // The marker goes last, so that it never claims a starter that was not saved.
    if (!isDeepStrictEqual(after.automations, before.automations))
      saveAutomationConfig(workspaceRoot, after.automations);
    // If the program stops between the two writes, the next seeding finds the slugs unmarked but
    // the names taken, so it completes the marker without adding a starter twice.
    if (!isDeepStrictEqual(after.received, before.received))
      atomicWriteFileSync(markerPath, JSON.stringify(after.received));
  } catch (error) {
    debug('[automations] Failed to seed starter automations', error);
  }
}
