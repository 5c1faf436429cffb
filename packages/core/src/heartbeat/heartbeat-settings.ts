import { z } from 'zod';

export const spriteCornerSchema = z.enum(['bottom-right', 'bottom-left']);
export type SpriteCorner = z.output<typeof spriteCornerSchema>;

/** For every workspace. A field that is absent or null, and a blank prompt or name, falls back to the defaults. */
const heartbeatGlobalSettingsSchema = z.object({
  /** Five fields, in the machine's time zone. */
  cron: z.string().nullish(),
  prompt: z.string().nullish(),
  model: z.string().nullish(),
  /** How many recent sessions a run is told about. */
  maxSessions: z.int().nullish(),
  spriteId: z.string().nullish(),
  spriteName: z.string().nullish(),
  followAcrossApps: z.boolean().nullish(),
  useScreenContext: z.boolean().nullish(),
  /** By the bundle id of the application that the companion sits beside. */
  cornerPreferences: z.record(z.string(), spriteCornerSchema).nullish(),
});
export type HeartbeatGlobalSettings = z.output<typeof heartbeatGlobalSettingsSchema>;

const heartbeatWorkspaceOverrideSchema = heartbeatGlobalSettingsSchema
  .pick({ cron: true, prompt: true, maxSessions: true })
  .extend({
    /** The user turned the workspace off, so automatic activation leaves it off. */
    explicitlyDisabled: z.boolean().nullish(),
  });
export type HeartbeatWorkspaceOverride = z.output<typeof heartbeatWorkspaceOverrideSchema>;

const heartbeatSettingsDefaultsSchema = z.object({
  cron: z.string(),
  prompt: z.string(),
  /** Used in place of every other prompt while the tasks gate is on. */
  tasksPrompt: z.string().nullish(),
  maxSessions: z.int(),
  spriteId: z.string(),
  spriteName: z.string(),
});
export type HeartbeatSettingsDefaults = z.output<typeof heartbeatSettingsDefaultsSchema>;

/** The part of the record that a write replaces, as a whole. */
export const heartbeatChoicesSchema = z.object({
  global: heartbeatGlobalSettingsSchema.default({}),
  /** The workspaces that have the heartbeat on. */
  workspaceIds: z.array(z.string()),
  workspaceOverrides: z.record(z.string(), heartbeatWorkspaceOverrideSchema),
  introSeen: z.boolean(),
});
export type HeartbeatChoices = z.output<typeof heartbeatChoicesSchema>;

/** Choices together with the version they are based on. Nothing stored yet has no version. */
export const versionedHeartbeatChoicesSchema = heartbeatChoicesSchema.extend({
  updatedAt: z.string().nullish(),
});
export type VersionedHeartbeatChoices = z.output<typeof versionedHeartbeatChoicesSchema>;

/** One record for each user, kept by the backend. */
export const heartbeatSettingsSchema = versionedHeartbeatChoicesSchema.extend({
  defaults: heartbeatSettingsDefaultsSchema,
  /** Workspaces whose runs the backend performs itself. */
  backendRoutedWorkspaceIds: z.array(z.string()).nullish(),
});
export type HeartbeatSettings = z.output<typeof heartbeatSettingsSchema>;

export const heartbeatSettingsWriteSchema = heartbeatChoicesSchema.extend({
  expectedUpdatedAt: z.string().nullable(),
});
export type HeartbeatSettingsWrite = z.output<typeof heartbeatSettingsWriteSchema>;

export const HEARTBEAT_SETTINGS_PATH = '/api/v1/heartbeat-settings';
export const CUSTOM_CRON_NOT_ALLOWED = 'heartbeat-settings/custom-cron-not-allowed';

/** Whether the user has chosen nothing. Having seen the introduction is not a choice. */
export function hasNoHeartbeatChoices({
  global,
  workspaceIds,
  workspaceOverrides,
}: HeartbeatChoices): boolean {
  return workspaceIds.length + Object.keys(global).length + Object.keys(workspaceOverrides).length === 0;
}

/** False only for a late answer: one that is older than `held`, or that has no version where `held` has one. */
export function shouldReplaceCachedHeartbeatSettings(
  held: HeartbeatSettings | null,
  incoming: HeartbeatSettings,
): boolean {
  const heldAt = Date.parse(held?.updatedAt ?? '');
  return Number.isNaN(heldAt) || Date.parse(incoming.updatedAt ?? '') >= heldAt;
}
