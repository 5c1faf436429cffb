/*
 * Keeps one registry of sign-in cards per workspace and tells the windows when the cards of a
 * session change. A request becomes a card through toCard, and the registry's events come back
 * through getRegistry's callback to pushCards, which sends the session's whole list instead of a
 * difference. Cards that are still open can be reduced to plain notes and turned into cards again
 * in a later run, so both directions share CARD_FIELDS.
 */
import { pickDefined } from '@ostral/core/records/pick';
import type {
  AuthRequestResult,
  AwaitedSignIn,
  SessionAuthRequest,
} from '@ostral/core/sessions/auth-request';
import type { SessionEvent } from '@ostral/core/sessions/session-event';
import type { AuthElicitationView } from '@ostral/core/sessions/session-runtime-projection';
import { isOpenSignIn } from '@ostral/core/sessions/waiting-for-user';
import { openUrl } from '@ostral/shared/process/open-url';
import { toAuthElicitationView } from '../../session-runtime/auth/auth-elicitation-view';
import type { SessionInstance } from '../session-instance';
import { findActiveAuthAnchorToolUseId } from './auth-anchors';
import { type PendingElicitationEntry, PendingElicitationRegistry } from './pending-elicitation-registry';

interface AuthRequestDeps {
  onOpened?(entry: PendingElicitationEntry): void;
  onChanged?(sessionId: string): void;
  sendEvent(event: SessionEvent, workspaceId: string): void;
  /**
   * Gives createdAt, which is compared with a session's userWroteAt and used for sorting, so the
   * values have to stay comparable with both.
   */
  monotonic(): number;
  trackEvent(name: string, properties: Record<string, string | boolean>): void;
}

function cancelPending(registry: PendingElicitationRegistry): void {
  // The filter builds a new array, so the loop does not depend on what complete does to the
  // registry's own collection.
  const pending = registry.list().filter(({ status }) => status === 'pending');
  for (const { elicitationId, sourceSlug } of pending) {
    registry.complete(elicitationId, {
      requestId: elicitationId,
      sourceSlug,
      success: false,
      cancelled: true,
    });
  }
}

/**
 * Copied under the same name both from note to card and from card to note. The id is missing here
 * because it is requestId in a note and elicitationId in a card.
 */
const CARD_FIELDS = [
  'anchorToolUseId',
  'sourceSlug',
  'sourceName',
  'displayName',
  'displayIcon',
  'createdAt',
] as const;

/**
 * The session and workspace fields come from the live session, so a note need not hold them. The
 * status is left to the registry.
 */
function toCard(
  { id, workspace }: SessionInstance,
  signIn: AwaitedSignIn,
): Omit<PendingElicitationEntry, 'status'> {
  return {
    elicitationId: signIn.requestId,
    sessionId: id,
    workspaceId: workspace.id,
    workspaceRootPath: workspace.rootPath,
    mode: 'url',
    ...pickDefined(signIn, CARD_FIELDS),
  };
}

function analyticsOf(session: SessionInstance, sourceSlug: string | undefined) {
  return {
    session_id: session.id,
    workspace_id: session.workspace.id,
    source_provider: sourceSlug || 'unknown',
  };
}

/** The sign-in cards of all sessions. Of those that are still awaited, each session keeps a note for the next run. */
export class SessionAuthRequestService {
  /**
   * Keyed by workspace id. Entries are made on first use and dropped by clearRuntime.
   */
  private readonly registries = new Map<string, PendingElicitationRegistry>();

  constructor(private readonly deps: AuthRequestDeps) {}

  getRegistry(workspaceId: string): PendingElicitationRegistry {
    const registry =
      this.registries.get(workspaceId) ??
      new PendingElicitationRegistry((event) => {
        const isOpened = event.type === 'pending_elicitation_opened';
        // An opened event carries the whole entry, the others just the session id. The windows get
        // the list before onOpened runs, so the card has been sent by then.
        this.pushCards(workspaceId, isOpened ? event.entry.sessionId : event.sessionId);
        if (isOpened) this.deps.onOpened?.(event.entry);
      });
    this.registries.set(workspaceId, registry);
    return registry;
  }

  listSessionAuthRequestViews(session: SessionInstance): AuthElicitationView[] {
    return this.listViews(session.workspace.id, session.id);
  }

  presentAuthRequest(session: SessionInstance, request: SessionAuthRequest): void {
    // An anchor named by the request wins over the one that is active for its source.
    const anchorToolUseId =
      request.anchorToolUseId ?? findActiveAuthAnchorToolUseId(session, request.sourceSlug);
    // The two values after the spread replace those of the request, so createdAt is the time of
    // presenting.
    this.getRegistry(session.workspace.id).register(
      toCard(session, { ...request, anchorToolUseId, createdAt: this.deps.monotonic() }),
    );
    this.deps.trackEvent('desktop_auth_request_presented', analyticsOf(session, request.sourceSlug));
  }

  /** Who has written since then has gone on to something else. */
  listAwaited({ id, workspace, userWroteAt = 0 }: SessionInstance): AwaitedSignIn[] {
    // The comparison is strict: with userWroteAt at 500, a card from 500 is dropped and one from
    // 501 stays. A session without that field keeps cards of any positive time.
    return this.getRegistry(workspace.id)
      .listForSession(id)
      .filter((card) => isOpenSignIn(card) && !card.pageHost && card.createdAt > userWroteAt)
      .map((card) => ({ requestId: card.elicitationId, ...pickDefined(card, CARD_FIELDS) }));
  }

  /** Brings back the cards that an earlier run of the application left open. */
  restore(session: SessionInstance): void {
    // The note keeps its own createdAt, so restored cards hold their place in the order, and no
    // presentation is tracked a second time.
    for (const signIn of session.awaitedSignIns ?? [])
      this.getRegistry(session.workspace.id).restore(toCard(session, signIn));
  }

  isPending(session: SessionInstance, requestId: string): boolean {
    return this.getRegistry(session.workspace.id).get(requestId)?.status === 'pending';
  }

  completeAuthRequest(
    session: SessionInstance,
    result: AuthRequestResult,
  ): PendingElicitationEntry | undefined {
    const entry = this.getRegistry(session.workspace.id).complete(result.requestId, result);
    // Without an entry nothing is tracked, and the caller can tell from undefined that no card was
    // completed.
    if (!entry) return undefined;
    this.deps.trackEvent('desktop_auth_request_completed', {
      ...analyticsOf(session, result.sourceSlug),
      success: result.success,
      cancelled: result.cancelled === true,
    });
    return entry;
  }

  /** The cards that still wait for an app, in every chat of the workspace. The latest is the last, also after a restart. */
  listPendingBySource(workspaceId: string, sourceSlug: string): PendingElicitationEntry[] {
    // The filter's copy is what gets sorted, so the registry's order is untouched. Times 300, 100,
    // 200 come out as 100, 200, 300.
    return this.getRegistry(workspaceId)
      .list()
      .filter((entry) => entry.status === 'pending' && !entry.pageHost && entry.sourceSlug === sourceSlug)
      .sort((one, other) => one.createdAt - other.createdAt);
  }

  /** Opens the page of a local MCP server once more. */
  async openPage(session: SessionInstance, requestId: string): Promise<boolean> {
    const { url, pageHost } = this.getRegistry(session.workspace.id).get(requestId) ?? {};
    if (!url || !pageHost) return false;
    await openUrl(url);
    return true;
  }

  /** Clears the cards of local MCP servers whose call has ended: one call's, or all of the session's. */
  clearPages(session: SessionInstance, toolUseId?: string): void {
    const registry = this.getRegistry(session.workspace.id);
    const ended = registry
      .listForSession(session.id)
      .filter((entry) => entry.pageHost && (!toolUseId || entry.anchorToolUseId === toolUseId));
    if (ended.length === 0) return;
    // The single push after the loop shows the list with all ended cards gone.
    for (const { elicitationId } of ended) registry.forget(elicitationId);
    this.pushCards(session.workspace.id, session.id);
  }

  /** Cancels and forgets every card, as at sign-out. */
  clearRuntime(): void {
    for (const [workspaceId, registry] of this.registries) {
      // Read before the cards are cancelled and the registry is dropped, since afterwards nothing
      // here tells which sessions had cards.
      const sessionIds = new Set(registry.list().map(({ sessionId }) => sessionId));
      cancelPending(registry);
      // Has to come before the pushes: listViews then finds no registry and each session is sent
      // an empty list.
      this.registries.delete(workspaceId);
      for (const sessionId of sessionIds) this.pushCards(workspaceId, sessionId);
    }
  }

  private listViews(workspaceId: string, sessionId: string): AuthElicitationView[] {
    // Reads the map directly, as getRegistry would create a registry again just after clearRuntime
    // has removed it.
    return this.registries.get(workspaceId)?.listForSession(sessionId).map(toAuthElicitationView) ?? [];
  }

  private pushCards(workspaceId: string, sessionId: string): void {
    const requests = this.listViews(workspaceId, sessionId);
    this.deps.onChanged?.(sessionId);
    this.deps.sendEvent(
      { type: 'ostral_update', sessionId, patch: { kind: 'pending_auth_requests', requests } },
      workspaceId,
    );
  }
}
