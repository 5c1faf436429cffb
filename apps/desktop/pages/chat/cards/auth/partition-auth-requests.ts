import type { AuthElicitationView } from '@ostral/core/sessions/session-runtime-projection';
import { parseConnectSourceInput } from '@ostral/core/tools/connect-source';
import { blocksOf, failedCallIds } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { isUserMessage } from '@ostral/core/transcript/turns';

export interface AuthRequestPlacement {
  request: AuthElicitationView;
  isInteractive: boolean;
}

/** Decides where the chat shows each sign-in request: under a call that asks for its app, under its own call, or last. */
export function partitionAuthRequests(
  entries: readonly SessionEntry[],
  requests: readonly AuthElicitationView[],
) {
  const lastUserMessage = entries.findLastIndex(isUserMessage);
  const refused = failedCallIds(entries);
  const calls = entries.flatMap((entry, position) =>
    blocksOf(entry).flatMap((block) => {
      if (block.type !== 'tool_use') return [];
      const { id, name, input } = block;
      return { id, position, slug: refused.has(id) ? undefined : parseConnectSourceInput(name, input)?.slug };
    }),
  );
  const unplaced = new Set(requests);
  const connectSourceRequestsBySourceCallId = new Map<string, AuthRequestPlacement>();
  const authStateRenderingRequestsBySourceCallId = new Map<string, AuthRequestPlacement>();

  function place(request: AuthElicitationView, position: number): AuthRequestPlacement {
    unplaced.delete(request);
    // An open request can always be answered. One that ended can be tried again until the user moves on.
    return { request, isInteractive: request.status === 'pending' || position > lastUserMessage };
  }

  // The latest calls made the latest requests. Those of an earlier run of the application are gone.
  for (const { id, position, slug } of calls.toReversed()) {
    if (!slug) continue;
    const request =
      requests.find(({ anchorSourceCallId }) => anchorSourceCallId === id) ??
      [...unplaced].findLast(({ sourceSlug }) => sourceSlug === slug);
    if (request) connectSourceRequestsBySourceCallId.set(id, place(request, position));
  }
  for (const request of [...unplaced]) {
    const anchor = calls.find(({ id }) => id === request.anchorSourceCallId);
    if (anchor && !anchor.slug && !authStateRenderingRequestsBySourceCallId.has(anchor.id)) {
      authStateRenderingRequestsBySourceCallId.set(anchor.id, place(request, anchor.position));
    }
  }
  return {
    connectSourceRequestsBySourceCallId,
    authStateRenderingRequestsBySourceCallId,
    tailAuthRequests: [...unplaced],
  };
}
