import type { OstralEnv } from './page-bridge';
import type { Answer, RuntimeVersions } from './transport';

// What the Chromium host and its scripts in a page agree on.

/** The function through which the isolated script posts a `PageMessage`. */
export const POST_TO_HOST = 'ostralPostToHost';
/** The function through which the host hands the isolated script a `HostMessage`, piece by piece. */
export const RECEIVE_FROM_HOST = 'ostralReceiveFromHost';

/** Both scripts find this under the name `bridgeSettings`. */
export interface BridgeSettings {
  origin: string;
  env: OstralEnv;
  versions: RuntimeVersions;
}

export type PageMessage =
  | { type: 'request'; id: number; channel: string; args: unknown[] }
  | { type: 'message'; channel: string; args: unknown[] }
  | { type: 'state'; focused: boolean; dark: boolean }
  | { type: 'link'; url: string }
  | { type: 'control-key'; key: string }
  | { type: 'notification'; id: number; clicked: boolean };

export type HostMessage =
  | { type: 'answer'; id: number; answer: Answer }
  | { type: 'event'; channel: string; payload: unknown[] }
  | { type: 'control-keys'; keys: readonly string[] }
  | { type: 'notify'; id: number; title: string; body: string };
