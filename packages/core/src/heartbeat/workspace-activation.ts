/*
 * Turns the heartbeat on and off for single workspaces by building new settings and leaving the
 * ones passed in unchanged. Disabling takes the workspace off the list and marks its override,
 * automatic activation respects that mark, and enabling clears it. The functions that return
 * settings are generic, so further fields of a larger record pass through them.
 */
import type { HeartbeatChoices, HeartbeatWorkspaceOverride } from './heartbeat-settings';

type Overrides = HeartbeatChoices['workspaceOverrides'];

export function isHeartbeatWorkspaceExplicitlyDisabled(
  settings: HeartbeatChoices,
  workspaceId: string,
): boolean {
  return settings.workspaceOverrides[workspaceId]?.explicitlyDisabled === true;
}

export function shouldAutoActivateHeartbeatWorkspace(
  settings: HeartbeatChoices,
  workspaceId: string,
): boolean {
  return (
    !settings.workspaceIds.includes(workspaceId) &&
    !isHeartbeatWorkspaceExplicitlyDisabled(settings, workspaceId)
  );
}

function clearExplicitlyDisabled(overrides: Overrides, workspaceId: string): Overrides {
  const { [workspaceId]: override, ...others } = overrides;
  const { explicitlyDisabled, ...kept } = override ?? {};
  // Without a set mark the same object is returned, so other overrides keep their identity.
  if (!explicitlyDisabled) return overrides;
  // An entry that held only the mark is dropped, since an empty one would still count as a choice
  // in `hasNoHeartbeatChoices`. An entry with a prompt beside the mark keeps the prompt.
  return Object.keys(kept).length > 0 ? { ...others, [workspaceId]: kept } : others;
}

/** Turning on the first workspace brings the companion's introduction back. */
export function enableHeartbeatWorkspace<Settings extends HeartbeatChoices>(
  settings: Settings,
  workspaceId: string,
): Settings {
  // The length tested below is the one before the change: 0 resets `introSeen`, 1 or more leaves
  // it as it was.
  const { workspaceIds, workspaceOverrides, introSeen } = settings;
  return {
    ...settings,
    workspaceIds: workspaceIds.includes(workspaceId) ? workspaceIds : [...workspaceIds, workspaceId],
    workspaceOverrides: clearExplicitlyDisabled(workspaceOverrides, workspaceId),
    introSeen: introSeen && workspaceIds.length > 0,
  };
}

export function overrideHeartbeatWorkspace<Settings extends HeartbeatChoices>(
  settings: Settings,
  workspaceId: string,
  change: HeartbeatWorkspaceOverride,
): Settings {
  // Merges field by field, so a change to the prompt leaves the workspace's cron alone. Spreading
  // a missing override adds nothing.
  const override = { ...settings.workspaceOverrides[workspaceId], ...change };
  return { ...settings, workspaceOverrides: { ...settings.workspaceOverrides, [workspaceId]: override } };
}

/** Without the mark, the next switch to the workspace would turn it on again. */
export function disableHeartbeatWorkspace<Settings extends HeartbeatChoices>(
  settings: Settings,
  workspaceId: string,
): Settings {
  return {
    ...overrideHeartbeatWorkspace(settings, workspaceId, { explicitlyDisabled: true }),
    workspaceIds: settings.workspaceIds.filter((id) => id !== workspaceId),
  };
}
