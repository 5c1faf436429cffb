import { matchesRuntimeSessionId } from '../session-runtime/local/runtime-binding';
import type { SessionInstance } from './session-instance';

/** Every session of every workspace by its own id, in load order followed by creation order. */
export class SessionRegistry extends Map<string, SessionInstance> {
  /** Finds a session by its own id or, at the cost of a scan, by the id of its engine session. */
  resolve(id: string): SessionInstance | null {
    return this.get(id) ?? this.list().find((session) => matchesRuntimeSessionId(session, id)) ?? null;
  }

  require(id: string): SessionInstance {
    const session = this.resolve(id);
    if (!session) throw new Error(`Session not found: ${id}`);
    return session;
  }

  /** A copy, which stays the same while the caller waits or deletes. */
  list(workspaceId?: string): SessionInstance[] {
    const all = [...this.values()];
    return workspaceId ? all.filter((session) => session.workspace.id === workspaceId) : all;
  }
}
