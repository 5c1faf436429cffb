import type { TeamMemory } from '@ostral/core/account/team-memory';
import type { PermissionRequest } from '@ostral/core/agent/permission-request';
import type { UserInputRequest } from '@ostral/core/agent/user-input-request';
import {
  type PendingUserActionRequest,
  upsertPendingUserActionRequest,
} from '@ostral/core/sessions/pending-user-action-request';
import type { SessionEvent, SessionUpdatePatch } from '@ostral/core/sessions/session-event';
import type { WorkflowCard } from '@ostral/core/tools/workflow-cards';
import { sessionLog } from '@ostral/shared/logging/logger';
import type { SourceAuthRequest } from '@ostral/shared/session-tools/session-scoped-tool-callbacks';
import { findActiveAuthAnchorToolUseId } from '../sessions/auth-requests/auth-anchors';
import type { SessionInstance } from '../sessions/session-instance';
import { handleUrlElicitation, type UrlElicitationRegistry } from './auth/url-elicitation';
import {
  captureLocalMcpRuntimeElicitation,
  isLocalMcpServer,
  type LocalMcpObserverDeps,
} from './mcp/local-mcp-observer';
import type { SessionRuntimeAgentInput } from './session-runtime-agent';

interface EventSender {
  sendEvent(event: SessionEvent, workspaceId: string): void;
}

interface HostCallbackServices extends EventSender {
  presentWorkflowCards(session: SessionInstance, cards: WorkflowCard[]): void;
  presentAuthRequest(session: SessionInstance, request: SourceAuthRequest): void | Promise<void>;
  closePrompt(session: SessionInstance, requestId: string): void;
  getPendingElicitationRegistry(workspaceId: string): UrlElicitationRegistry;
  monotonic(): number;
  localMcpDeps: LocalMcpObserverDeps;
  listTeamMemories?(): readonly TeamMemory[] | undefined;
}

type SessionRuntimeHostCallbacks = Required<
  Pick<
    SessionRuntimeAgentInput,
    'onWorkflowCardsPresented' | 'onAuthRequest' | 'onElicitation' | 'getTeamMemories' | 'callbacks'
  >
>;

/** The session keeps the prompt, so that a window opened later shows it too. The answer comes through the agent. */
function openPrompt(
  services: EventSender,
  session: SessionInstance,
  prompt: PendingUserActionRequest,
  patch: SessionUpdatePatch,
): void {
  session.pendingUserActionRequests = upsertPendingUserActionRequest(
    session.pendingUserActionRequests,
    prompt,
  );
  services.sendEvent({ type: 'ostral_update', sessionId: session.id, patch }, session.workspace.id);
}

function handleUserInputRequest(
  services: EventSender,
  session: SessionInstance,
  asked: UserInputRequest,
): void {
  const { requestId } = asked;
  sessionLog.info(`request_user_input for session ${session.id}: ${requestId}`);
  const request = { ...asked, sessionId: session.id };
  openPrompt(
    services,
    session,
    { type: 'ask_user_question', requestId, request },
    { kind: 'request_user_input', request },
  );
}

function handlePermissionRequest(
  services: EventSender,
  session: SessionInstance,
  asked: PermissionRequest,
): void {
  const { requestId, toolName } = asked;
  sessionLog.info(`permission_request for session ${session.id}: ${toolName} (${requestId})`);
  const request = { ...asked, sessionId: session.id };
  openPrompt(
    services,
    session,
    { type: 'permission_request', requestId, request },
    { kind: 'permission_request', request },
  );
}

/** What one session's agent needs of its host while a turn runs. */
export function createSessionRuntimeHostCallbacks(
  session: SessionInstance,
  services: HostCallbackServices,
): SessionRuntimeHostCallbacks {
  return {
    onWorkflowCardsPresented: (cards) => services.presentWorkflowCards(session, cards),
    onAuthRequest: (request) => services.presentAuthRequest(session, request),
    onElicitation(elicitation) {
      const { id: workspaceId, rootPath: workspaceRootPath } = session.workspace;
      const anchorToolUseId = findActiveAuthAnchorToolUseId(session, elicitation.serverName);
      captureLocalMcpRuntimeElicitation(session, elicitation, services.localMcpDeps);
      return handleUrlElicitation(
        {
          sessionId: session.id,
          workspaceId,
          workspaceRootPath,
          ...(anchorToolUseId && { anchorToolUseId }),
          registry: services.getPendingElicitationRegistry(workspaceId),
          monotonic: () => services.monotonic(),
          isLocalServer: isLocalMcpServer(session, elicitation.serverName),
        },
        elicitation,
      );
    },
    getTeamMemories() {
      const memories = services.listTeamMemories?.();
      if (!memories?.length) return undefined;
      return memories.flatMap(({ slug, name, description, content }) =>
        content === null ? [] : [{ slug, name, description, content }],
      );
    },
    callbacks: {
      onUserInputRequest: (request) => handleUserInputRequest(services, session, request),
      onPermissionRequest: (request) => handlePermissionRequest(services, session, request),
      onRequestWithdrawn: (requestId) => services.closePrompt(session, requestId),
    },
  };
}
