import { getSetting } from '../config/settings';

/** What decides whether the optional tool families are offered. */
export interface SessionToolGates {
  macOS: boolean;
  phoneCalls: boolean;
  research: boolean;
}

export function readSessionToolGates(): SessionToolGates {
  return {
    macOS: process.platform === 'darwin',
    phoneCalls: getSetting('phoneCallsEnabled'),
    research: getSetting('fiberEnabled'),
  };
}
