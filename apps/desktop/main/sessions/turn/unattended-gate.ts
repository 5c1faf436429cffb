import { INTERRUPTION_NOTICE } from '@ostral/shared/sessions/transcript/interruption';
import type { RuntimeTurnKind } from '../../session-runtime/launch/runtime-policy';
import type { AdditionalMcpServers } from '../../session-runtime/mcp/additional-servers';

const DECLINE_MESSAGES = {
  transient:
    "Couldn't load your connected apps (temporary network issue), so this scheduled run didn't start. Try running it again.",
  // Most often the list of apps has a slip, which only that page names.
  permanent:
    "Couldn't load your connected apps, so this scheduled run didn't start. Look under Connected Apps what is wrong, then run it again.",
};

/** A run that nobody watches does not start without its connected apps: it would do the wrong work unnoticed.
 * The heartbeat does: it has more to look after than apps. */
export function resolveUnattendedCatalogDecline(
  { isUnattended, isHeartbeatSweep }: RuntimeTurnKind,
  servers: Pick<AdditionalMcpServers, 'managedCatalogStatus' | 'managedCatalogLoadFailure'>,
) {
  if (!isUnattended || isHeartbeatSweep || servers.managedCatalogStatus !== 'load_failed') return undefined;
  const failure = servers.managedCatalogLoadFailure ?? 'transient';
  return {
    gate: 'managed_catalog_unavailable',
    notice: { ...INTERRUPTION_NOTICE, message: DECLINE_MESSAGES[failure], level: 'warning' },
    telemetry: { 'mcp.managed_catalog_load_failure': failure },
  };
}
