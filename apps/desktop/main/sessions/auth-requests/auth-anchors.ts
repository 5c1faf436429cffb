/*
 * Remembers, for each MCP server, the tool call that was started last and has not ended, and finds
 * it again for a sign-in card. The map is filled from tool names, so its keys are in the engine's
 * spelling.
 */
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import { parseQualifiedToolName, toEngineName } from '@ostral/core/tools/qualified-tool-name';
import type { SessionInstance } from '../session-instance';

type AnchoredSession = Pick<SessionInstance, 'activeAuthAnchorToolUseIdsByServer'>;

/** Tracks the running tool call of each MCP server, so that a sign-in card can be shown beside it. */
export function captureRuntimeAuthAnchorToolEvent(session: AnchoredSession, event: AgentEvent): void {
  if (event.type === 'tool_result') clearActiveAuthAnchorToolUseId(session, event.toolUseId);
  if (event.type !== 'tool_start') return;
  const tool = parseQualifiedToolName(event.toolName);
  if (tool) session.activeAuthAnchorToolUseIdsByServer.set(tool.serverSlug, event.toolUseId);
}

export function findActiveAuthAnchorToolUseId(
  session: AnchoredSession,
  serverKey: string,
): string | undefined {
  // The key is converted first, because a server such as `mail.example` appears as `mail_example`
  // in tool names.
  return session.activeAuthAnchorToolUseIdsByServer.get(toEngineName(serverKey));
}

function clearActiveAuthAnchorToolUseId(session: AnchoredSession, toolUseId: string): void {
  for (const [serverSlug, runningId] of session.activeAuthAnchorToolUseIdsByServer) {
    // The id is compared, so the late result of an older call does not remove a newer call to the
    // same server.
    if (runningId === toolUseId) session.activeAuthAnchorToolUseIdsByServer.delete(serverSlug);
  }
}
