/*
 * Gathers what the sidebar's companion row needs and hands it on as plain props. Settings and apps
 * go through `deriveEntryState`, which picks the activation state and the introduction card. The
 * latest heartbeat session supplies the unread mark, the age and the target of a click. Nothing is
 * drawn until both the settings and an active workspace are there.
 */
import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import { resolveHeartbeatSettings } from '@ostral/core/heartbeat/resolve-settings';
import { isConnectedHeartbeatSupportedIntegration } from '@ostral/core/heartbeat/supported-integrations';
import { useWhichNeedUser } from '../../action-cards/use-which-need-user';
import { navigateToSession, useRoutedSessionId } from '../../routes/navigation';
import { useIntegrations, useResource } from '../../stores/data/data-hooks';
import { useSessionMeta } from '../../stores/session/session-hooks';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { useIsHeartbeatRunning } from '../heartbeat-state';
import { useLatestHeartbeatSession } from '../use-latest-heartbeat-session';
import { updateHeartbeatSettings } from '../write-settings';
import { deriveEntryState } from './entry-state';
import { SidebarHeartbeatEntry } from './sidebar-heartbeat-entry';
import { HeartbeatAppsConnectedCard, HeartbeatConnectAppCard } from './tutorial-cards';

/**
 * Spreads the record that is newest when the write happens, so edits queued before it are kept.
 */
const dismissIntro = () => updateHeartbeatSettings((settings) => ({ ...settings, introSeen: true }));

export function SidebarHeartbeatCompanion() {
  const { data: settings } = useResource('heartbeatSettings');
  const { data: integrations, loaded, error } = useIntegrations();
  const workspaceId = useActiveWorkspaceId();
  const session = useLatestHeartbeatSession(workspaceId);
  // The hook takes a list and answers in the same order, so the first entry belongs to this
  // session. A missing entry reads as false.
  const [needsUser = false] = useWhichNeedUser([session]);
  const isWorkspaceRunning = useIsHeartbeatRunning(workspaceId);
  // Looks at the session on screen, not at the latest one: opening an older heartbeat session also
  // marks the row as selected.
  const routedSession = useSessionMeta(useRoutedSessionId());
  // This return must stay below the hooks, since React needs the same hooks in the same order on
  // each render.
  if (!settings || !workspaceId) return null;

  const hasSupportedApp = integrations.some(isConnectedHeartbeatSupportedIntegration);
  // Without a list of the apps, nobody is asked to connect their first one.
  const apps = { hasSupportedApp, loaded: loaded && !error };
  // The result also decides whether the introduction can be dismissed. Dismissing sets
  // `introSeen`, which has an effect only in the 'active' state, so during 'setup_pending' the
  // card gets no dismiss handler.
  const { activationState, tutorial } = deriveEntryState(settings, workspaceId, apps);
  const { spriteId, spriteName } = resolveHeartbeatSettings(settings, workspaceId, settings.defaults);
  return (
    <SidebarHeartbeatEntry
      {...{ activationState, tutorial, spriteId, spriteName }}
      activity={{
        isWorkspaceRunning,
        needsUser,
        hasUnread: session?.hasUnread === true,
        lastMessageAt: session?.lastMessageAt,
      }}
      isSelected={routedSession !== undefined && isHeartbeatSession(routedSession)}
      onClick={session && (() => navigateToSession(session.id))}
    >
      {tutorial === 'no_required_apps' && (
        <HeartbeatConnectAppCard key={workspaceId} spriteName={spriteName} />
      )}
      {tutorial === 'apps_connected' && (
        <HeartbeatAppsConnectedCard
          spriteName={spriteName}
          onDismiss={activationState === 'active' ? dismissIntro : undefined}
        />
      )}
    </SidebarHeartbeatEntry>
  );
}
