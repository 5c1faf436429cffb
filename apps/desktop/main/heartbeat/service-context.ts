/*
 * Describes what the heartbeat code is given to work with: sessions, backend access and
 * broadcasts, plus the settings store for operations that need it. Code that asks only for the
 * smaller interface, such as `watchSession`, does not depend on settings.
 */
import type { HeartbeatState } from '@ostral/core/heartbeat/heartbeat-state';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import type { SessionJanitor } from '../sessions/janitor/session-janitor';
import type { SessionManager } from '../sessions/session-manager';
import type { HeartbeatSettingsStore } from './settings/settings-store';

export interface HeartbeatDeps {
  /**
   * Heartbeat code that needs another member of the session manager has to add it here first.
   */
  sessionManager: Pick<
    SessionManager,
    | 'canReachModel'
    | 'cancelProcessing'
    | 'context'
    | 'events'
    | 'createSession'
    | 'deleteSession'
    | 'getSession'
    | 'getSessions'
    | 'sendMessage'
  >;
  backendFetch: BackendFetch;
  broadcastInvalidation(resource: 'heartbeatSettings' | 'sessions'): void;
  broadcastHeartbeatState(state: HeartbeatState): void;
  sessionJanitor?: Pick<SessionJanitor, 'registerRuleProvider' | 'kick'>;
}

/** What the service's operations share. */
export interface HeartbeatServiceContext extends HeartbeatDeps {
  settings: HeartbeatSettingsStore;
}
