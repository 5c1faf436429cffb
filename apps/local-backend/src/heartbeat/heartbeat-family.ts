/*
 * Serves a single record of heartbeat choices together with the built-in defaults, and replaces
 * the whole record on a write. A writer sends the version it last read, and gets a 409 if the
 * record has moved on since. Both routes answer in the same shape, so a writer gets the version it
 * needs for its next write.
 */
import {
  CUSTOM_CRON_NOT_ALLOWED,
  HEARTBEAT_SETTINGS_PATH,
  type HeartbeatChoices,
  type HeartbeatSettingsDefaults,
  hasNoHeartbeatChoices,
  heartbeatChoicesSchema,
  heartbeatSettingsWriteSchema,
} from '@ostral/core/heartbeat/heartbeat-settings';
import { HEARTBEAT_SCHEDULE_PRESETS, isHeartbeatPresetCron } from '@ostral/core/heartbeat/schedule-presets';
import type { Family } from '../family';
import { ApiError } from '../http/api-error';
import { answerData, readJson } from '../http/json';
import type { Database } from '../storage/database';
import { nextVersion } from '../storage/next-version';
import { DEFAULT_PROMPT, TASKS_PROMPT } from './default-prompts';

const DEFAULTS: HeartbeatSettingsDefaults = {
  cron: HEARTBEAT_SCHEDULE_PRESETS[0].cron,
  prompt: DEFAULT_PROMPT,
  tasksPrompt: TASKS_PROMPT,
  maxSessions: 10,
  spriteId: 'cat_1',
  spriteName: 'Beans',
};

function readRecord(db: Database): HeartbeatChoices & { updatedAt: string | null } {
  const row = db.get<{ choices: string; updated_at: string }>(
    'SELECT choices, updated_at FROM heartbeat_settings',
  );
  // The version lives in its own column and is joined to the choices here. Without a row it is
  // null, which is what a first writer has to send.
  return row
    ? { ...heartbeatChoicesSchema.parse(JSON.parse(row.choices)), updatedAt: row.updated_at }
    : { global: {}, workspaceIds: [], workspaceOverrides: {}, introSeen: true, updatedAt: null };
}

/**
 * A scope that sets no cron adds nothing to the list.
 */
function cronsOf({ global, workspaceOverrides }: HeartbeatChoices): string[] {
  return [global, ...Object.values(workspaceOverrides)].flatMap(({ cron }) => cron ?? []);
}

/** The owner's heartbeat settings, written by compare-and-set. */
export const heartbeatFamily: Family = {
  name: 'heartbeat',
  migrations: [
    `CREATE TABLE heartbeat_settings (
       id INTEGER PRIMARY KEY CHECK (id = 1),
       choices TEXT NOT NULL,
       updated_at TEXT NOT NULL
     );`,
  ],
  routes(app, { db }) {
    const served = () => ({ ...readRecord(db), defaults: DEFAULTS });

    app.get(HEARTBEAT_SETTINGS_PATH, (c) => answerData(c, served()));

    app.put(HEARTBEAT_SETTINGS_PATH, async (c) => {
      const { expectedUpdatedAt, ...choices } = await readJson(c, heartbeatSettingsWriteSchema);
      // Read only after the body has arrived: nothing from here to the write awaits, so no other
      // request can come between the comparison and the write.
      const stored = readRecord(db);
      // Null also passes over a record that has a version but holds no choices, as there is
      // nothing to lose.
      const seedsEmptyRecord = expectedUpdatedAt === null && hasNoHeartbeatChoices(stored);
      if (expectedUpdatedAt !== stored.updatedAt && !seedsEmptyRecord)
        throw new ApiError(409, 'heartbeat-settings/conflict', 'The heartbeat settings have changed.');

      // A custom cron that is already stored may stay, and may even move from one scope to
      // another.
      const storedCrons = cronsOf(stored);
      if (cronsOf(choices).some((cron) => !isHeartbeatPresetCron(cron) && !storedCrons.includes(cron)))
        throw new ApiError(400, CUSTOM_CRON_NOT_ALLOWED, 'Choose one of the preset heartbeat schedules.');

      // The fixed id makes each write replace the one row. Workspace ids a, b, a are stored as a,
      // b.
      db.run(
        'INSERT OR REPLACE INTO heartbeat_settings (id, choices, updated_at) VALUES (1, ?, ?)',
        JSON.stringify({ ...choices, workspaceIds: [...new Set(choices.workspaceIds)] }),
        nextVersion(stored.updatedAt),
      );
      return answerData(c, served());
    });
  },
};
