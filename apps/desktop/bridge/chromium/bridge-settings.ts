import type { BridgeSettings } from '@ostral/contract/bridge/chromium-link';

// The host wraps each script in a function that takes this.
declare const bridgeSettings: BridgeSettings;

export const settings = bridgeSettings;

/** The scripts start in every frame. Only the application's own top-level pages get a bridge. */
export const isOwnPage = window === window.top && window.origin === settings.origin;
