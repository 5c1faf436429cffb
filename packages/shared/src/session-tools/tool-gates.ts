/*
 * Works out which optional tool families are open, from the backend's offer, settings and build
 * settings. It keeps no result, so each call asks them again.
 */
import { isOfferedByBackend } from '../backend/backend-offer';
import { BUILD_SETTINGS } from '../config/build-settings';
import { getSetting } from '../config/settings';

/** What decides whether the optional tool families are offered. */
export interface SessionToolGates {
  apps: boolean;
  phoneCalls: boolean;
  /**
   * Needs both its setting and the backend's offer.
   */
  research: boolean;
  images: boolean;
  /**
   * Either of the two build settings is enough.
   */
  humanSupport: boolean;
  transcription: boolean;
}

export function readSessionToolGates(): SessionToolGates {
  return {
    apps: isOfferedByBackend('apps'),
    phoneCalls: getSetting('phoneCallsEnabled'),
    research: getSetting('fiberEnabled') && isOfferedByBackend('research'),
    images: isOfferedByBackend('images'),
    humanSupport: Boolean(BUILD_SETTINGS.OSTRAL_LINK_LIVE_CHAT || BUILD_SETTINGS.OSTRAL_LINK_SCHEDULE_CALL),
    transcription: isOfferedByBackend('transcription'),
  };
}
