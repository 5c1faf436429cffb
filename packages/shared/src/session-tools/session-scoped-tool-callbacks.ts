import type { TeamMemory } from '@ostral/core/account/team-memory';
import type { SessionAuthRequest } from '@ostral/core/sessions/auth-request';
import type { WorkflowCard } from '@ostral/core/tools/workflow-cards';
import type { BackendFetch } from '../backend/backend-fetch';
import type { LlmQueryRequest, LlmQueryResult } from '../llm/llm-query-request';
import { toolsLog } from './tools-log';

export interface IntegrationSearchItem {
  slug: string;
  name: string;
  description: string;
  icon?: string;
  /** The display slugs of the accounts whose sign-in holds. */
  connected: string[];
  hasOneAccount?: boolean;
}

export type SourceAuthRequest = Omit<SessionAuthRequest, 'anchorToolUseId'>;

/** How a session's tools reach their host. Tools look these up at each call, so they never go stale. */
export interface SessionScopedToolCallbacks {
  /** The folder that the model is told to work in. */
  getWorkingDirectory?: () => string | undefined;
  onPlanSubmitted?: (planPath: string) => void;
  /** The session's own connection; absent when it follows the default one. */
  connectionSlug?: string;
  /** A one-turn request on the session's connection. */
  queryFn?: (request: LlmQueryRequest) => Promise<LlmQueryResult>;
  backendFetch?: BackendFetch;
  /** Best match first. */
  searchIntegrations?: (query: string) => Promise<IntegrationSearchItem[]>;
  getTeamMemories?: () => Pick<TeamMemory, 'slug' | 'name' | 'description' | 'content'>[] | undefined;
  onAuthRequest?: (request: SourceAuthRequest) => void | Promise<void>;
  onWorkflowCardsPresented?: (cards: WorkflowCard[]) => void;
  /** Resolves when the user has confirmed the step; rejects with the reason why the wait ended otherwise. */
  onBrowserWaitForUser?: (reason: string, signal: AbortSignal, agentId?: string) => Promise<void>;
}

const callbacksBySession = new Map<string, SessionScopedToolCallbacks>();

export function registerSessionScopedToolCallbacks(
  sessionId: string,
  callbacks: SessionScopedToolCallbacks,
): void {
  callbacksBySession.set(sessionId, callbacks);
  toolsLog.debug(`Registered callbacks for session ${sessionId}`);
}

export function unregisterSessionScopedToolCallbacks(sessionId: string): void {
  callbacksBySession.delete(sessionId);
  toolsLog.debug(`Unregistered callbacks for session ${sessionId}`);
}

export function getSessionScopedToolCallbacks(sessionId: string): SessionScopedToolCallbacks | undefined {
  return callbacksBySession.get(sessionId);
}

export function getSessionBackendFetch(sessionId: string): BackendFetch | null {
  return callbacksBySession.get(sessionId)?.backendFetch ?? null;
}
