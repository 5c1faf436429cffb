/*
 * Polls the pairing status and turns it into one tagged state for the view, with actions to resume
 * and to disconnect. Checks go through the shared data store, and useMobileCompanion hands the
 * result back to the hook.
 */
import type { MobileCompanionStatus } from '@ostral/contract/resources/mobile-companion';
import { useEffect, useState } from 'react';
import { resource } from '../../bridge-client/requests';
import { useMobileCompanion } from '../../stores/data/data-hooks';
import { dataStore } from '../../stores/data/data-store';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { appToast } from '../../ui/app-toast';

const POLL_INTERVAL_MS = 3000;
const PAUSE_AFTER_MS = 600_000;

type MobileCompanionViewState =
  | { kind: 'loading' }
  | { kind: 'error'; message: string }
  | { kind: 'pending'; claimCode: string; smsUri: string; paused: boolean }
  | { kind: 'connected'; handle: string };

function buildSmsLink(phone: string, body: string): string {
  return `sms:${phone}?body=${encodeURIComponent(body)}`;
}

function toMobileCompanionViewState(
  status: MobileCompanionStatus | null,
  loadError: string | undefined,
  paused: boolean,
): MobileCompanionViewState {
  // A status already in hand outranks a load error, so an error reported beside it isn't shown.
  if (!status) return loadError === undefined ? { kind: 'loading' } : { kind: 'error', message: loadError };
  const { connected, handle, claimCode, smsLinePhoneNumber } = status;
  // Being connected without a handle isn't enough: that case falls through to the claim code
  // checks.
  if (connected && handle) return { kind: 'connected', handle };
  if (!claimCode) return { kind: 'error', message: 'Could not generate a connection code. Please retry.' };
  return { kind: 'pending', claimCode, smsUri: buildSmsLink(smsLinePhoneNumber ?? '', claimCode), paused };
}

function checkStatus(): void {
  void dataStore.fetchResource('mobileCompanion');
}

/** Watches for the user's text message while no number is linked, for ten minutes at a time. */
export function usePhonePairing() {
  const { data: status, error, refetch } = useMobileCompanion();
  const [paused, setPaused] = useState(false);
  // A missing status counts as not connected, so polling also runs during the first load and after
  // a failed one.
  const connected = status?.connected ?? false;
  // Set during render, so React renders again straight away. Without it, a number linked while
  // paused and later disconnected would come back to a paused view.
  if (connected && paused) setPaused(false);

  useEffect(checkStatus, []);
  useEffect(() => {
    // Both timers hang on the same two flags: a change in either clears them and, if neither is
    // set, begins a new ten minutes.
    if (connected || paused) return;
    const poll = setInterval(checkStatus, POLL_INTERVAL_MS);
    const pause = setTimeout(() => setPaused(true), PAUSE_AFTER_MS);
    return () => {
      clearInterval(poll);
      clearTimeout(pause);
    };
  }, [connected, paused]);

  const disconnect = useAsyncAction(async () => {
    // The failure is caught here so that the refetch below runs either way.
    await resource('mobileCompanion', 'delete').catch(() =>
      appToast.error('Could not disconnect. Please try again.'),
    );
    await refetch();
  });

  return {
    state: toMobileCompanionViewState(status, error?.message, paused),
    disconnecting: disconnect.pending,
    onDisconnect: disconnect.trigger,
    onResume(): void {
      setPaused(false);
      // The restarted interval first fires after 3 seconds, so this check brings an answer sooner.
      checkStatus();
    },
  };
}
