/*
 * Declares the services that the test control factories share, added to the account services.
 */
import type { AccountServices } from '../auth/account-services';
import type { IdleInstaller } from '../auto-update/idle-installer';
import type { UpdateService } from '../auto-update/update-service';
import type { AutomationService } from '../automations/automation-service';
import type { BackendConfig } from '../backend/backend-config';
import type { SessionManager } from '../sessions/session-manager';
import type { SmokeChromeBroker } from '../smoke/chrome-bootstrap-exercise';
import type { TestControlState } from './test-control-state';

export interface TestControlDeps extends AccountServices {
  /**
   * The guard reads `enabled` from this object and the state controls write to it, so both must be
   * given the same instance.
   */
  testControl: TestControlState;
  /**
   * `Pick` narrows this to what the controls use, so a caller can pass an object with just that
   * member.
   */
  backend: Pick<BackendConfig, 'backendUrl'>;
  sessionManager: SessionManager;
  automationService: Pick<AutomationService, 'tick'>;
  chromeBroker: SmokeChromeBroker;
  updateService: Pick<UpdateService, 'set'>;
  idleInstaller: Pick<
    IdleInstaller,
    'replaceSignals' | 'restoreSignal' | 'poll' | 'scheduleIdleInstall' | 'getScheduledIdleInstall'
  >;
}
