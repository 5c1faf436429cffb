import { isOfferedByBackend } from '../backend/backend-offer';
import { getSetting } from '../config/settings';

/** What decides whether the optional tool families are offered. */
export interface SessionToolGates {
  macOS: boolean;
  phoneCalls: boolean;
  research: boolean;
  images: boolean;
  transcription: boolean;
}

export function readSessionToolGates(): SessionToolGates {
  return {
    macOS: process.platform === 'darwin',
    phoneCalls: getSetting('phoneCallsEnabled'),
    research: getSetting('fiberEnabled') && isOfferedByBackend('research'),
    images: isOfferedByBackend('images'),
    transcription: isOfferedByBackend('transcription'),
  };
}
