/*
 * Looks up and clears the heartbeat session ids, which are stored by workspace id. A lookup may
 * also write the configuration, when it converts the older form.
 */
import { loadStoredConfig, saveConfig, withConfig } from './config-file';

export function getHeartbeatSessionId(workspaceId: string): string | undefined {
  const config = loadStoredConfig();
  if (!config) return undefined;

  // Older files hold one heartbeat session, which belonged to the first workspace.
  const [first] = config.workspaces;
  // Once the map exists, even an empty one, this no longer runs and cannot overwrite newer ids.
  // Without a workspace the old id stays where it is.
  if (config.heartbeatSessionId && !config.heartbeatSessionIds && first) {
    config.heartbeatSessionIds = { [first.id]: config.heartbeatSessionId };
    config.heartbeatSessionId = undefined;
    saveConfig(config);
  }
  return config.heartbeatSessionIds?.[workspaceId];
}

/**
 * Does not convert the older form: a single old id is missing here until getHeartbeatSessionId has
 * run.
 */
export function getAllHeartbeatSessionIds(): Record<string, string> {
  return loadStoredConfig()?.heartbeatSessionIds ?? {};
}

export function clearAllHeartbeatSessionIds(): void {
  withConfig((config) => {
    config.heartbeatSessionIds = {};
    config.heartbeatSessionId = undefined;
  });
}
