/*
 * Merges lists of blocked tool names into the snapshots that tell a session runtime what it may
 * use. The initial one draws on the workspace and runtime lists, while the full one adds the local
 * MCP list and carries the source servers and account labels along.
 */
import type { InitialCapabilitySnapshot, SessionRuntimeCapabilitySnapshot } from '../session-runtime-agent';

interface BlockedToolLists {
  workspaceBlockedToolNames?: readonly string[];
  localMcpBlockedToolNames?: readonly string[];
  runtimeBlockedToolNames?: readonly string[];
}

/** Each name once, at the place where it first occurs. */
function mergeBlockedToolNames(...lists: (readonly string[] | undefined)[]): string[] {
  // A Set keeps insertion order, so ['A', 'B'] and ['B', 'C'] give ['A', 'B', 'C'], and an
  // undefined list counts as empty.
  return [...new Set(lists.flatMap((list) => list ?? []))];
}

export function buildInitialSessionRuntimeCapabilitySnapshot(
  lists: Omit<BlockedToolLists, 'localMcpBlockedToolNames'>,
): InitialCapabilitySnapshot {
  return {
    blockedToolNames: mergeBlockedToolNames(lists.workspaceBlockedToolNames, lists.runtimeBlockedToolNames),
  };
}

export function buildSessionRuntimeCapabilitySnapshot({
  sourceMcpServers,
  accountLabels,
  ...lists
}: Omit<SessionRuntimeCapabilitySnapshot, 'blockedToolNames'> &
  BlockedToolLists): SessionRuntimeCapabilitySnapshot {
  return {
    sourceMcpServers,
    accountLabels,
    blockedToolNames: mergeBlockedToolNames(
      lists.workspaceBlockedToolNames,
      lists.localMcpBlockedToolNames,
      lists.runtimeBlockedToolNames,
    ),
  };
}
