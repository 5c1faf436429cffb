import type { AuthRequestResult } from '@ostral/core/sessions/auth-request';
import type { AuthElicitationView } from '@ostral/core/sessions/session-runtime-projection';

/** One sign-in card. */
export interface PendingElicitationEntry
  extends Omit<AuthElicitationView, 'requestId' | 'anchorSourceCallId'> {
  elicitationId: string;
  anchorToolUseId?: string;
  sessionId: string;
  workspaceId: string;
  workspaceRootPath: string;
  mode: 'url';
  /** The sign-in page and the server's text, when an MCP server asked. */
  url?: string;
  message?: string;
}

export type PendingElicitationEvent =
  | { type: 'pending_elicitation_opened'; entry: PendingElicitationEntry }
  | {
      type: 'pending_elicitation_resolved';
      elicitationId: string;
      sessionId: string;
      workspaceId: string;
      result: AuthRequestResult;
    };

function statusOf({ success, cancelled }: AuthRequestResult): PendingElicitationEntry['status'] {
  if (success) return 'completed';
  return cancelled ? 'cancelled' : 'failed';
}

/** The cards of one workspace, in registration order. A resolved card stays, to show how it ended. */
export class PendingElicitationRegistry {
  private readonly entries = new Map<string, PendingElicitationEntry>();

  constructor(private readonly emit: (event: PendingElicitationEvent) => void) {}

  list(): PendingElicitationEntry[] {
    return [...this.entries.values()];
  }

  listForSession(sessionId: string): PendingElicitationEntry[] {
    return this.list().filter((entry) => entry.sessionId === sessionId);
  }

  get(elicitationId: string): PendingElicitationEntry | undefined {
    return this.entries.get(elicitationId);
  }

  register(card: Omit<PendingElicitationEntry, 'status'>): void {
    if (this.entries.has(card.elicitationId)) {
      throw new Error(`PendingElicitationRegistry: duplicate elicitationId ${card.elicitationId}`);
    }
    const entry: PendingElicitationEntry = { ...card, status: 'pending' };
    this.entries.set(card.elicitationId, entry);
    this.emit({ type: 'pending_elicitation_opened', entry });
  }

  /** For a card of an earlier run, of which the user has been told. */
  restore(card: Omit<PendingElicitationEntry, 'status'>): void {
    this.entries.set(card.elicitationId, { ...card, status: 'pending' });
  }

  /** For a request that is nobody's any more. */
  forget(elicitationId: string): void {
    this.entries.delete(elicitationId);
  }

  complete(elicitationId: string, result: AuthRequestResult): PendingElicitationEntry | undefined {
    const open = this.get(elicitationId);
    if (!open) return undefined;
    const { error, email, workspace } = result;
    const entry = { ...open, status: statusOf(result), error, email, workspace };
    this.entries.set(elicitationId, entry);
    const { sessionId, workspaceId } = entry;
    this.emit({ type: 'pending_elicitation_resolved', elicitationId, sessionId, workspaceId, result });
    return entry;
  }
}
