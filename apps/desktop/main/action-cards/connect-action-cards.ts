/*
 * Wires together two sides that need each other: the service gets callbacks into the session
 * manager, and the session manager gets a port onto the service. Written cards update the search,
 * sends mark an integration as used, and resolutions reach the drafting session as system events.
 * In the other direction, the port turns bare workspace UUIDs into the ids that the service takes,
 * and builds an MCP server for a session's context. The service has to exist before the port is
 * connected.
 */
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { type ActionCardStatus, OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { linkToSession } from '@ostral/core/sessions/session-link';
import { starterOf } from '@ostral/core/sessions/session-starter';
import { WorkspaceId } from '@ostral/ids/kinds';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import type { SessionRuntimePorts } from '../session-runtime/ports';
import { sessionKind } from '../sessions/session-kind';
import type { SessionManager } from '../sessions/session-manager';
import { type ActionCardDeps, createActionCardService } from './create-action-card-service';
import { createActionCardMcpServer } from './tools/action-card-server';

/** Builds the service between the sessions and the cards: agents get its tools, and hear what became of their drafts. */
export function connectActionCards(
  sessionManager: SessionManager,
  { waitForSessions, ...deps }: ActionCardDeps & { waitForSessions(): Promise<void> },
) {
  const service = createActionCardService({
    ...deps,
    onCardWritten: (card) => sessionManager.context.search.updateForCard(card),
    onSent({ workspaceId, accountSlug }) {
      // The workspace may not be found, and a card may have no account slug. In either case
      // nothing is marked.
      const workspace = getWorkspaceByNameOrId(WorkspaceId.uuid(workspaceId));
      if (workspace && accountSlug)
        sessionManager.context.services.markIntegrationUsed?.(workspace.rootPath, accountSlug);
    },
    async dispatchActionCardResolution({ sessionId, ...notice }) {
      // A card that no session drafted has nobody to notify.
      if (!sessionId) return;
      // The last run may have left a send to be recorded, which happens as soon as a window asks for its cards.
      await waitForSessions();
      await sessionManager.dispatchSystemEvent({ sessionId, ...notice });
    },
  });
  async function listCards(workspaceId: string, statuses?: readonly ActionCardStatus[]) {
    const cards = await service.list({ workspaceId: WorkspaceId.fromUuid(workspaceId), statuses });
    // The service reports a failure as a result, but callers of the port get a bare array.
    // Throwing keeps a failed read from passing for an empty list.
    if (!cards.ok) throw new Error('The action cards could not be listed');
    return cards.value;
  }
  const port: SessionRuntimePorts['actionCardService'] = {
    resolveAwaitingAuth: async (workspaceId) =>
      service.resolveAwaitingAuth(WorkspaceId.fromUuid(workspaceId)),
    tellOfSends: () => service.tellOfSends(),
    async listDrafters(workspaceId) {
      // One entry per open card, without removing duplicates: a session with two open drafts is
      // listed twice.
      const cards = await listCards(workspaceId, OPEN_STATUSES);
      return cards.map(({ sessionId }) => sessionId);
    },
    listCards,
    listUserChanges: () => service.listUserChanges(),
    deleteOfSession: (workspaceId, sessionId) =>
      service.deleteOfSession(WorkspaceId.fromUuid(workspaceId), sessionId),
    createMcpServer(context) {
      // May find nothing, in which case the list scope below falls back to `session`.
      const session = sessionManager.context.sessions.resolve(context.sessionId);
      // Each sweep runs in a session of its own, and has to see what earlier sweeps proposed.
      const defaultListScope = session && sessionKind(session) === 'heartbeat' ? 'workspace' : 'session';
      const linkToChat = (sessionId: string) => {
        const chat = sessionManager.context.sessions.resolve(sessionId);
        return chat ? linkToSession(chat.workspace.id, chat) : undefined;
      };
      const isOfOtherWork = ({ sessionId }: ActionCard) => {
        const drafter = sessionId && sessionManager.context.sessions.resolve(sessionId);
        // A card whose drafter cannot be found, or whose drafter has a starter, does not count as
        // other work.
        if (!drafter || starterOf(drafter)) return false;
        // In a session without a task, the remaining drafters all count as other work. In a
        // session with task T1, a drafter whose former task is T1 does not count, while one with
        // T2 or with none does.
        return !session?.todoTaskId || drafter.formerTaskId !== session.todoTaskId;
      };
      return createActionCardMcpServer({
        ...context,
        service,
        defaultListScope,
        linkToChat,
        isOfOtherWork,
      });
    },
  };
  sessionManager.connect({ actionCardService: port });
  return service;
}
