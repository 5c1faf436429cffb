/*
 * Turns the member table into the object that pages call, by binding each member to one transport,
 * and reads the page's settings from environment variables.
 */
import { BRIDGE_MEMBERS } from './members';
import type { PageTransport } from './transport';

type Members = typeof BRIDGE_MEMBERS;

/**
 * Takes each signature from what `bind` returns, so a change to the member table reaches the
 * pages' types without a second list.
 */
export type PageBridge = { readonly [Name in keyof Members]: ReturnType<Members[Name]['bind']> };

export interface OstralEnv {
  readonly telemetryDisabled: boolean;
  readonly turnTiming?: boolean;
}

/** The two objects that a page finds before its first script runs. */
export interface PageGlobals {
  readonly ostral: PageBridge;
  readonly ostralEnv: OstralEnv;
}

declare global {
  interface Window extends PageGlobals {}
}

export function createPageBridge(transport: PageTransport): PageBridge {
  // Binding happens once, here; later calls reuse the bound functions.
  const members = Object.entries(BRIDGE_MEMBERS).map(([name, member]) => [name, member.bind(transport)]);
  return Object.fromEntries(members);
}

export function readOstralEnv(env: Record<string, string | undefined>): OstralEnv {
  return {
    telemetryDisabled: env.OSTRAL_DISABLE_TELEMETRY === '1',
    ...(env.OSTRAL_TURN_TIMING === '1' && { turnTiming: true }),
  };
}
