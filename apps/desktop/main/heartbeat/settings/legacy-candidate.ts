/*
 * Turns the heartbeat fields of the stored configuration into a candidate record, and decides
 * whether and how it may join the backend's record. Nothing here touches the disk or the network.
 * The candidate is built first, then checked for anything worth moving, and merged only into a
 * backend record that passed the seeding check.
 */
import type { Attributes } from '@opentelemetry/api';
import type { StoredConfig } from '@ostral/core/config/stored-config';
import {
  type HeartbeatChoices,
  type HeartbeatGlobalSettings,
  type HeartbeatSettings,
  hasNoHeartbeatChoices,
  type VersionedHeartbeatChoices,
} from '@ostral/core/heartbeat/heartbeat-settings';
import { isHeartbeatPresetCron } from '@ostral/core/heartbeat/schedule-presets';

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** The file is not validated when it is read, so each value's type is checked here. */
function extractGlobal(config: StoredConfig): HeartbeatGlobalSettings {
  const { heartbeatCron: cron, heartbeatPrompt: prompt, heartbeatMaxSessions: maxSessions } = config;
  const { heartbeatSpriteId: spriteId, heartbeatSpriteName: spriteName } = config;
  // A field of the wrong type is left out rather than set to undefined, so that the later merge
  // does not wipe the backend's value. An empty prompt is kept, while an empty sprite id is
  // dropped. A limit of 3.7 sessions becomes 3.
  return {
    ...(isText(cron) && isHeartbeatPresetCron(cron) && { cron }),
    ...(typeof prompt === 'string' && { prompt }),
    ...(typeof maxSessions === 'number' && { maxSessions: Math.trunc(maxSessions) }),
    ...(isText(spriteId) && { spriteId }),
    ...(isText(spriteName) && { spriteName }),
  };
}

/** The settings that an older version left in the configuration file. */
export function buildLegacyCandidate(config: StoredConfig): HeartbeatChoices {
  const workspaceIds = Array.isArray(config.heartbeatWorkspaceIds) ? config.heartbeatWorkspaceIds : [];
  // Ids without an entry in `config.workspaces` are dropped. Only a literal false makes the intro
  // unseen, so a missing flag counts as seen.
  return {
    global: extractGlobal(config),
    workspaceIds: workspaceIds.filter((id) => config.workspaces.some((workspace) => workspace.id === id)),
    workspaceOverrides: {},
    introSeen: config.heartbeatSpriteIntroSeen !== false,
  };
}

/**
 * An unseen intro is worth moving even when there is no other choice.
 */
export function hasLegacyCustomizations(candidate: HeartbeatChoices): boolean {
  return !hasNoHeartbeatChoices(candidate) || !candidate.introSeen;
}

/** Whether the record holds at most a chosen companion, which is what a reset leaves. */
export function canSeedLegacyHeartbeatActivation(record: HeartbeatSettings): boolean {
  // Without this step a record that holds only a companion would count as having choices and could
  // not be seeded.
  const { spriteId: _id, spriteName: _name, ...global } = record.global;
  return record.introSeen && hasNoHeartbeatChoices({ ...record, global });
}

export function mergeLegacyHeartbeatActivation(
  record: HeartbeatSettings,
  candidate: HeartbeatChoices,
): VersionedHeartbeatChoices {
  // The candidate wins for each global key it has, and the record's other keys stay, such as a
  // sprite picked there.
  return {
    ...candidate,
    global: { ...record.global, ...candidate.global },
    updatedAt: hasNoHeartbeatChoices(record) ? null : record.updatedAt,
  };
}

/**
 * Of the prompt only the length goes on the span, not the text.
 */
export function buildLegacySpanAttrs({ global, workspaceIds, introSeen }: HeartbeatChoices): Attributes {
  return {
    'migration.legacy.workspace_ids_count': workspaceIds.length,
    'migration.legacy.workspace_ids': workspaceIds.join(',') || undefined,
    'migration.legacy.override_count': 0,
    'migration.legacy.intro_seen': introSeen,
    'migration.legacy.global.cron': global.cron ?? undefined,
    'migration.legacy.global.max_sessions': global.maxSessions ?? undefined,
    'migration.legacy.global.sprite_id': global.spriteId ?? undefined,
    'migration.legacy.global.sprite_name': global.spriteName ?? undefined,
    'migration.legacy.global.prompt_length': global.prompt?.length,
  };
}
