/*
 * Takes UI events from the ANALYTICS_TRACK_UI channel, validates them and passes the parsed result
 * to analytics and then to the optional capture callback. Referral events also get a telemetry
 * span and a log line.
 */
import { isReferralEvent, UI_EVENT_SCHEMAS, type UiEvent } from '@ostral/contract/ui-event';
import type { ChannelRegistry } from '@ostral/host/facets/channels';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { recordEventSpan } from '../telemetry/event-span';
import { trackUiEvent } from './analytics';

/** `capture` sees every accepted event, also while analytics is off. */
export function registerAnalyticsChannel(
  channels: ChannelRegistry,
  capture?: (event: UiEvent) => void,
): void {
  channels.handle('ANALYTICS_TRACK_UI', (_sender, received) => {
    const { data: event, error } = UI_EVENT_SCHEMAS.safeParse(received);
    if (error) {
      ipcLog.warn(`[analytics] Rejected invalid UI event: ${z.prettifyError(error)}`);
      // A rejected event ends here with a warning and no exception, so neither trackUiEvent nor
      // capture gets to see it.
      return;
    }
    trackUiEvent(event);
    capture?.(event);
    if (!isReferralEvent(event)) return;
    recordEventSpan('analytics.referral_event', {
      'analytics.event_type': event.type,
      'analytics.referral_code': event.properties.referral_code,
    });
    ipcLog.info(`[analytics] Referral event: ${event.type}`);
  });
}
