import { type ClientSession, normalizeSession } from '../stores/session/reducer/client-session';

/** What the chat shows until the first message has created a real session. */
export function placeholderSession(workspace: { id: string; name: string } | null): ClientSession {
  return normalizeSession({
    id: 'pending',
    workspaceId: workspace?.id ?? '',
    workspaceName: workspace?.name ?? '',
    entries: [],
    lastMessageAt: Date.now(),
    pendingUserActionRequests: [],
    runtime: { sessionState: 'idle', streaming: null, pendingInputs: [], backgroundTasks: [] },
  });
}
