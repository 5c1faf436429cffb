import type { Host } from '@ostral/host/host';
import type { BackendConfig } from '../backend/backend-config';
import type { TestControlState } from '../test-control/test-control-state';
import type { DeepLinkQueue } from './deep-link-queue';
import type { LaunchSettings } from './launch-settings';
import type { Lifecycle } from './lifecycle';
import type { SmokeRun } from './smoke-run';

/** What exists before any service does. */
export interface Launch {
  host: Host;
  backend: BackendConfig;
  settings: LaunchSettings;
  lifecycle: Lifecycle;
  deepLinks: DeepLinkQueue;
  smoke: SmokeRun;
  testControl: TestControlState;
}
