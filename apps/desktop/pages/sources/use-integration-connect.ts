/*
 * Joins the privacy gate, the connect attempts and the disconnect request into one set of actions
 * for a screen. A connect passes the gate first and only then starts an attempt; cancelling and
 * disconnecting skip the gate. Without a workspace id no request is sent.
 */
import { useMemo } from 'react';
import { rpc } from '../bridge-client/requests';
import { navigate } from '../routes/navigation';
import { invalidateResource } from '../stores/data/data-store';
import { rendererErrorReporter } from '../telemetry/error-reporter';
import { appToast } from '../ui/app-toast';
import { toastFailure } from '../ui/toast-failure';
import { useSkillLaunchGate } from './skill-launch-gate';
import { useConnectAttempts } from './use-connect-attempts';

/**
 * Catches its own failures, so callers can drop the promise.
 */
async function disconnect(workspaceId: string, id: string, accountIndex?: number): Promise<void> {
  try {
    await rpc('integrations.disconnect', { workspaceId, id, accountIndex });
    // Not awaited: the toast does not wait for the list to be refreshed.
    void invalidateResource('integrations');
    appToast.error('Disconnected app');
  } catch (error) {
    rendererErrorReporter.reportError('Failed to disconnect integration', error, {
      'error.type': 'integration_disconnect_failed',
    });
    toastFailure('Failed to disconnect app', error);
  }
}

/** What a screen needs to connect and disconnect apps. The actions report their own outcomes. */
export function useIntegrationConnect(workspaceId: string | null | undefined) {
  const { gateConnect } = useSkillLaunchGate();
  const { connecting, connect, cancel } = useConnectAttempts(workspaceId);
  // The object changes whenever the set of connecting ids is replaced, so consumers see each
  // attempt start and end.
  return useMemo(
    () => ({
      connectingIntegrationIds: connecting,
      onIntegrationClick(sourceSlug: string): void {
        if (workspaceId) navigate({ kind: 'source', sourceSlug });
      },
      /** With a source id, reconnects that account. */
      onConnectIntegration(id: string, sourceId?: string): void {
        // When the gate asks first, `connect` runs only after the confirmation, with the ids given
        // here.
        gateConnect(id, () => void connect(id, sourceId));
      },
      onCancelConnectIntegration(id: string): void {
        void cancel(id);
      },
      onDisconnectIntegration(id: string, accountIndex?: number): void {
        if (workspaceId) void disconnect(workspaceId, id, accountIndex);
      },
    }),
    [workspaceId, gateConnect, connecting, connect, cancel],
  );
}
