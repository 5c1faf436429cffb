import type { BackendFetch } from '../backend/backend-fetch';
import type { TeamMemorySync } from '../sync/team-memory-sync';
import type { WritingStyleSync } from '../sync/writing-style-sync';
import type { AuthProvider } from './auth-provider';

/** Everything that has to follow a sign-in or a sign-out. */
export interface AccountServices {
  authProvider: AuthProvider;
  backendFetch: BackendFetch;
  sessionManager: {
    /** Forgets the cached MCP server sets, which carry the previous user's token. */
    invalidateUserScopedCaches(): void;
    reloadSessions(): void | Promise<void>;
    invalidateAgentsForConnection(connectionSlug: string, reason: string): void;
    destroyManagedAgents(): void | Promise<void>;
    clearAuthFlowRuntime(): void | Promise<void>;
  };
  workspaceContextController: {
    reconcileInvalidWindowContexts(validWorkspaceIds: Set<string>, fallbackWorkspaceId: string | null): void;
  };
  broadcastInvalidation(resource: string): void;
  teamMemorySync?: Pick<TeamMemorySync, 'start' | 'stop'>;
  writingStyleSync?: Pick<WritingStyleSync, 'start' | 'stop'>;
  announcementPoller?: { start(): void; stop(): void };
  /** Stops the pending flows that connect an app. */
  clearIntegrationAuthFlowRuntime?(): void;
  analytics?: {
    /** Attributes later events to the user whom the token's "user_id" claim names, if any. */
    setAuthenticatedUserFromJwt(jwt: string): void;
    clearAuthenticatedUser(): void;
    identifyUser(name: string, email?: string, ipHash?: string, authMethod?: string): void;
  };
}
