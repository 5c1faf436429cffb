import type { IntegrationConnectResolved } from '@ostral/contract/pushed-events';
import { displayNameForSlug } from '@ostral/core/integrations/integration-names';
import { useCallback, useEffect, useRef, useState } from 'react';
import { ipcClient } from '../bridge-client/ipc-client';
import { rpc } from '../bridge-client/requests';
import { invalidateResource } from '../stores/data/data-store';
import { rendererErrorReporter } from '../telemetry/error-reporter';
import { appToast } from '../ui/app-toast';
import { toastFailure } from '../ui/toast-failure';

function announce({ integrationId, status }: IntegrationConnectResolved): void {
  if (status === 'connected') {
    void invalidateResource('integrations');
    appToast(`Connected ${displayNameForSlug(integrationId)}`);
  } else if (status !== 'cancelled') {
    appToast.error(status === 'timeout' ? 'Connection timed out' : 'Failed to connect app');
  }
}

/** The connects that one screen has started, each from its request to the toast that tells how it ended. */
export function useConnectAttempts(
  workspaceId: string | null | undefined,
  failureName = 'Failed to connect integration',
) {
  // The guards read the ref, so that two quick clicks start one connect.
  const current = useRef(new Set<string>());
  const [connecting, setConnecting] = useState<ReadonlySet<string>>(new Set());

  /** By id. The next attempt waits for it, and its end is not that attempt's. */
  const cancelling = useRef(new Map<string, Promise<unknown>>());

  /** Whether the id was connecting. */
  const release = useCallback((id: string) => {
    const wasConnecting = current.current.delete(id);
    if (wasConnecting) setConnecting(new Set(current.current));
    return wasConnecting;
  }, []);

  useEffect(
    () =>
      ipcClient.onIntegrationConnectResolved((resolution) => {
        if (resolution.workspaceId !== workspaceId) return;
        if (resolution.status === 'cancelled' && cancelling.current.has(resolution.integrationId)) return;
        if (release(resolution.integrationId)) announce(resolution);
      }),
    [workspaceId, release],
  );

  const connect = useCallback(
    async (id: string, sourceId?: string) => {
      // Whoever asks to reconnect an account again has given up the sign-in page, or means another account.
      if (!workspaceId || (current.current.has(id) && !sourceId)) return;
      setConnecting(new Set(current.current.add(id)));
      try {
        await cancelling.current.get(id);
        if (!current.current.has(id)) return;
        await rpc('integrations.connect', { workspaceId, id, sourceId });
      } catch (error) {
        release(id);
        rendererErrorReporter.reportError(failureName, error, {
          'error.type': 'integration_connect_failed',
          'integration.id': id,
        });
        toastFailure('Failed to connect app', error);
      }
    },
    [workspaceId, failureName, release],
  );

  const cancel = useCallback(
    async (integrationId: string) => {
      if (!workspaceId || !release(integrationId)) return;
      const cancelled = rpc('integrations.cancelConnect', { workspaceId, integrationId });
      const settled = cancelled.catch(() => undefined);
      cancelling.current.set(integrationId, settled);
      try {
        await cancelled;
      } catch (error) {
        rendererErrorReporter.reportError('Failed to cancel integration connection', error, {
          'error.type': 'integration_connect_cancel_failed',
        });
        appToast.error('Failed to cancel connection');
      } finally {
        if (cancelling.current.get(integrationId) === settled) cancelling.current.delete(integrationId);
      }
    },
    [workspaceId, release],
  );

  return { connecting, connect, cancel };
}
