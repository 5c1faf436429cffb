/*
 * Merges a workspace's override, the user's global settings and the defaults into one complete set
 * of values. Schedule, prompt and session limit can come from all three layers, whereas the model
 * and the sprite are never taken from an override.
 */
import { OPUS_MODEL_ID } from '../models/model-registry';
import type { HeartbeatChoices, HeartbeatSettingsDefaults } from './heartbeat-settings';

export const DEFAULT_HEARTBEAT_MODEL = OPUS_MODEL_ID;

export interface ResolvedHeartbeatSettings {
  cron: string;
  prompt: string;
  model: string;
  maxSessions: number;
  spriteId: string;
  spriteName: string;
}

/**
 * Trims for the test alone: a text that has content is returned with its outer whitespace.
 */
const unlessBlank = (text: string | null | undefined) => (text?.trim() ? text : undefined);

/** A workspace's effective values. The "tasks" variant ignores the user's prompts, which know nothing of tasks. */
export function resolveHeartbeatSettings(
  { global, workspaceOverrides }: HeartbeatChoices,
  workspaceId: string,
  defaults: HeartbeatSettingsDefaults,
  variant: 'default' | 'tasks' = 'default',
): ResolvedHeartbeatSettings {
  const override = workspaceOverrides[workspaceId];
  const ownPrompt = unlessBlank(override?.prompt) ?? unlessBlank(global.prompt);
  const prompt = variant === 'tasks' ? defaults.tasksPrompt : ownPrompt;
  // `??` passes over null and undefined but not over zero, so a `maxSessions` of 0 is kept.
  return {
    cron: override?.cron ?? global.cron ?? defaults.cron,
    prompt: prompt ?? defaults.prompt,
    model: global.model ?? DEFAULT_HEARTBEAT_MODEL,
    maxSessions: override?.maxSessions ?? global.maxSessions ?? defaults.maxSessions,
    spriteId: global.spriteId ?? defaults.spriteId,
    spriteName: unlessBlank(global.spriteName) ?? defaults.spriteName,
  };
}
