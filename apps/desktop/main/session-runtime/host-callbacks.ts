/*
 * Builds the callbacks through which a session's agent reaches its host. Each one closes over the
 * session and passes the agent's request on to a shared service, adding what the agent does not
 * supply, such as the session id. Questions and permission requests become prompts kept with the
 * session, while URL requests from MCP servers go through the sign-in handling and are answered
 * with its result.
 */
import type { TeamMemory } from '@ostral/core/account/team-memory';
import type { PermissionRequest } from '@ostral/core/agent/permission-request';
import type { UserInputRequest } from '@ostral/core/agent/user-input-request';
import type { PendingUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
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

/**
 * One set of services can serve many sessions, so the methods that act on a session take it as an
 * argument.
 */
interface HostCallbackServices {
  presentWorkflowCards(session: SessionInstance, cards: WorkflowCard[]): void;
  presentAuthRequest(session: SessionInstance, request: SourceAuthRequest): void | Promise<void>;
  /** The session keeps the prompt, so that a window opened later shows it too. The answer comes through the agent. */
  openPrompt(session: SessionInstance, prompt: PendingUserActionRequest): void;
  closePrompt(session: SessionInstance, requestId: string): void;
  getPendingElicitationRegistry(workspaceId: string): UrlElicitationRegistry;
  monotonic(): number;
  localMcpDeps: LocalMcpObserverDeps;
  listTeamMemories?(): readonly TeamMemory[] | undefined;
}

/**
 * `Required` makes the compiler insist on each of these callbacks here, even where the agent's
 * input leaves it optional.
 */
type SessionRuntimeHostCallbacks = Required<
  Pick<
    SessionRuntimeAgentInput,
    'onWorkflowCardsPresented' | 'onAuthRequest' | 'onElicitation' | 'getTeamMemories' | 'callbacks'
  >
>;

function handleUserInputRequest(
  services: HostCallbackServices,
  session: SessionInstance,
  asked: UserInputRequest,
): void {
  const { requestId } = asked;
  sessionLog.info(`request_user_input for session ${session.id}: ${requestId}`);
  // The id is set after the spread, so the host's own session id wins over one that came with the
  // request.
  const request = { ...asked, sessionId: session.id };
  services.openPrompt(session, { type: 'ask_user_question', requestId, request });
}

function handlePermissionRequest(
  services: HostCallbackServices,
  session: SessionInstance,
  asked: PermissionRequest,
): void {
  const { requestId, toolName } = asked;
  sessionLog.info(`permission_request for session ${session.id}: ${toolName} (${requestId})`);
  const request = { ...asked, sessionId: session.id };
  // This goes the same way as a question, and the `type` tells the two apart. Only the opening
  // happens here, as nothing waits for the user's decision.
  services.openPrompt(session, { type: 'permission_request', requestId, request });
}

/** What one session's agent needs of its host while a turn runs. */
export function createSessionRuntimeHostCallbacks(
  session: SessionInstance,
  services: HostCallbackServices,
): SessionRuntimeHostCallbacks {
  return {
    onWorkflowCardsPresented: (cards) => services.presentWorkflowCards(session, cards),
    // The result is returned, so the agent can wait for a presentation that is asynchronous.
    onAuthRequest: (request) => services.presentAuthRequest(session, request),
    onElicitation(elicitation) {
      const { id: workspaceId, rootPath: workspaceRootPath } = session.workspace;
      // Looked up when the request arrives, because it depends on which tool call is active at
      // that moment. When none is found, the field is left out altogether.
      const anchorToolUseId = findActiveAuthAnchorToolUseId(session, elicitation.serverName);
      // Runs before the request is judged, so it also sees requests that are then declined.
      captureLocalMcpRuntimeElicitation(session, elicitation, services.localMcpDeps);
      return handleUrlElicitation(
        {
          sessionId: session.id,
          workspaceId,
          workspaceRootPath,
          ...(anchorToolUseId && { anchorToolUseId }),
          registry: services.getPendingElicitationRegistry(workspaceId),
          // Wrapped in an arrow because the handler takes `monotonic` out of its argument and
          // calls it bare. A method passed directly would lose `services` as its `this`.
          monotonic: () => services.monotonic(),
          isLocalServer: isLocalMcpServer(session, elicitation.serverName),
        },
        elicitation,
      );
    },
    // Read afresh on each call, so a later call sees memories that have changed. No memories at
    // all gives undefined, but a list in which each content is null gives an empty array.
    getTeamMemories() {
      const memories = services.listTeamMemories?.();
      if (!memories?.length) return undefined;
      // Drops entries whose content is null and copies just four fields. Of two memories, one with
      // null content, one remains; an empty string counts as content and stays.
      return memories.flatMap(({ slug, name, description, content }) =>
        content === null ? [] : [{ slug, name, description, content }],
      );
    },
    callbacks: {
      onUserInputRequest: (request) => handleUserInputRequest(services, session, request),
      onPermissionRequest: (request) => handlePermissionRequest(services, session, request),
      // The id alone is enough, whether the prompt was a question or a permission request.
      onRequestWithdrawn: (requestId) => services.closePrompt(session, requestId),
    },
  };
}
