/*
 * Turns the heartbeat choices and the state of the apps into what the sidebar shows for a
 * workspace: how far it is set up, and which introduction goes with that. It is a pure function,
 * so the same input gives the same answer.
 */
import type { HeartbeatChoices } from '@ostral/core/heartbeat/heartbeat-settings';
import { shouldAutoActivateHeartbeatWorkspace } from '@ostral/core/heartbeat/workspace-activation';

/** "active" also stands for a workspace that the user turned off: its last session can still be opened. */
export type HeartbeatActivationState = 'active' | 'setup_pending' | 'needs_supported_app';

export type HeartbeatEntryTutorial = 'no_required_apps' | 'apps_connected';

interface Apps {
  hasSupportedApp: boolean;
  loaded: boolean;
}

export function deriveEntryState(
  settings: HeartbeatChoices,
  workspaceId: string,
  { hasSupportedApp, loaded }: Apps,
): { activationState: HeartbeatActivationState; tutorial: HeartbeatEntryTutorial | null } {
  const isActive = !shouldAutoActivateHeartbeatWorkspace(settings, workspaceId);
  // Here `introSeen` is not consulted: an active workspace without a supported app still gets
  // 'no_required_apps'. Until the apps are loaded the tutorial is null, so the card does not flash
  // up and vanish.
  if (!hasSupportedApp)
    return {
      activationState: isActive ? 'active' : 'needs_supported_app',
      tutorial: loaded ? 'no_required_apps' : null,
    };
  if (!isActive) return { activationState: 'setup_pending', tutorial: 'apps_connected' };
  // Only this last case lets a dismissed introduction stay away.
  return { activationState: 'active', tutorial: settings.introSeen ? null : 'apps_connected' };
}
