import type { AuthProvider } from '../auth/auth-provider';
import type { BackendFetch } from '../backend/backend-fetch';
import type { TeamMemorySync } from '../sync/team-memory-sync';
import type { WritingStyleSync } from '../sync/writing-style-sync';
import type { SessionEventWindows } from './session-events';

/**
 * What the session manager needs of the rest of the application. Services that need the manager themselves are
 * connected after it is built, so read a member when it is used and never keep it.
 */
export interface SessionServices {
  windows: SessionEventWindows;
  broadcastInvalidation(resource: string): void;
  /** Where the managed connection's model requests go. */
  proxyUrl: string;
  isPackaged: boolean;
  authProvider?: AuthProvider;
  backendFetch?: BackendFetch;
  teamMemorySync?: TeamMemorySync;
  writingStyleSync?: WritingStyleSync;
  trackEvent?(name: string, properties: Record<string, string | number | boolean | null | undefined>): void;
  /** Keeps the machine awake while any session works. The calls come in pairs. */
  power?: { onSessionStarted(): void; onSessionStopped(): void };
}
