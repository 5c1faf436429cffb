/*
 * Turns the heartbeat on for a workspace that has a supported integration connected. One entry
 * point is given the integration; the other looks for a connected one in the workspace's catalog
 * and passes it to the first. The decision is made on freshly read settings during the rewrite,
 * and the outcome is then handed to the local settings store and noted on the span.
 */
import {
  isConnectedHeartbeatSupportedIntegration,
  isHeartbeatSupportedIntegration,
  normalizeHeartbeatIntegrationSlug,
} from '@ostral/core/heartbeat/supported-integrations';
import {
  enableHeartbeatWorkspace,
  shouldAutoActivateHeartbeatWorkspace,
} from '@ostral/core/heartbeat/workspace-activation';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { fetchIntegrationsCatalog } from '../../integrations/catalog-fetch';
import type { HeartbeatServiceContext } from '../service-context';
import { adoptWrite } from './adopt-write';
import { rewriteSettings } from './rewrite-settings';

/** Answers whether it turned the heartbeat on. A workspace that the user turned off stays off. */
export async function activateHeartbeatForConnectedIntegration(
  context: HeartbeatServiceContext,
  workspaceId: string,
  integrationId: string,
): Promise<boolean> {
  // Checked before the span opens, so an unsupported integration causes neither a span nor a
  // settings request.
  if (!isHeartbeatSupportedIntegration(integrationId)) return false;
  const attributes = {
    'workspace.id': workspaceId,
    'integration.id': normalizeHeartbeatIntegrationSlug(integrationId),
  };
  return withSpan('heartbeat.activate_for_connected_integration', attributes, async (span) => {
    // The callback decides on `fresh`, not on the local copy, which may be behind. Null means that
    // nothing is to be written, and `stored` is then null.
    const { base, stored } = await rewriteSettings(context.backendFetch, 'activation', span, (fresh) =>
      shouldAutoActivateHeartbeatWorkspace(fresh, workspaceId)
        ? enableHeartbeatWorkspace(fresh, workspaceId)
        : null,
    );
    if (stored) adoptWrite(context, stored, base);
    else context.settings.offer(base);
    // Only used when nothing was written. If the settings list just 'a' and the call is for 'b',
    // the outcome is 'explicitly_disabled'.
    const unchanged = base.workspaceIds.includes(workspaceId) ? 'already_enabled' : 'explicitly_disabled';
    span.setAttribute('heartbeat.activation.outcome', stored ? 'enabled' : unchanged);
    return stored !== null;
  });
}

/** For a workspace whose app was connected elsewhere, or earlier. */
export function reconcileActivationForWorkspace(
  context: HeartbeatServiceContext,
  workspaceId: string,
): Promise<boolean> {
  return withSpan(
    'heartbeat.reconcile_activation_for_workspace',
    { 'workspace.id': workspaceId },
    async (span) => {
      const integrations = await fetchIntegrationsCatalog(context.backendFetch, workspaceId);
      // The first match is enough, since the heartbeat is turned on for the workspace and not for
      // each app.
      const connected = integrations.find(isConnectedHeartbeatSupportedIntegration);
      if (!connected) {
        span.setAttribute('heartbeat.reconcile.outcome', 'no_connected_supported_integration');
        return false;
      }
      span.setAttribute('integration.id', normalizeHeartbeatIntegrationSlug(connected.id));
      const enabled = await activateHeartbeatForConnectedIntegration(context, workspaceId, connected.id);
      // 'no_change' covers both an enabled workspace and one that the user turned off; the
      // activation span tells them apart.
      span.setAttribute('heartbeat.reconcile.outcome', enabled ? 'enabled' : 'no_change');
      return enabled;
    },
  );
}
