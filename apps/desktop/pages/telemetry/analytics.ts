import type { UiEvent } from '@ostral/contract/ui-event';
import { ipcClient } from '../bridge-client/ipc-client';

/** Sends a product-analytics event. Nothing waits for it, and losing one is no failure. */
export function trackUiAnalyticsEvent(event: UiEvent): void {
  ipcClient
    .trackAnalyticsUiEvent(event)
    .catch((error: unknown) => console.warn('[analytics] Event not sent:', error));
}
