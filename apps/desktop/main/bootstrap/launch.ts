/*
 * Types for what the steps of a launch hand to each other, in two stages: quitting and crash
 * handling make do with the early one, because both can happen before the backend is known.
 */
import type { Host } from '@ostral/host/host';
import type { BackendConfig } from '../backend/backend-config';
import type { TestControlState } from '../test-control/test-control-state';
import type { DeepLinkQueue } from './deep-link-queue';
import type { LaunchSettings } from './launch-settings';
import type { Lifecycle } from './lifecycle';
import type { SmokeRun } from './smoke-run';

/** What exists before the host is ready. */
export interface EarlyLaunch {
  host: Host;
  settings: LaunchSettings;
  lifecycle: Lifecycle;
  deepLinks: DeepLinkQueue;
  smoke: SmokeRun;
  testControl: TestControlState;
}

/** What exists before any service does. */
export interface Launch extends EarlyLaunch {
  backend: BackendConfig;
}
