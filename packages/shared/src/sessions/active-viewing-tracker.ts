/** Remembers which session each workspace's window shows. */
export class ActiveViewingTracker {
  /**
   * Holds at most one session per workspace; setting another replaces it.
   */
  private readonly sessionIdByWorkspace = new Map<string, string>();

  setActiveViewing(workspaceId: string, sessionId: string): void {
    this.sessionIdByWorkspace.set(workspaceId, sessionId);
  }

  clearActiveViewing(workspaceId: string): void {
    this.sessionIdByWorkspace.delete(workspaceId);
  }

  /**
   * A workspace without an entry yields undefined, which equals no session id, so the answer is
   * false.
   */
  isBeingViewed(sessionId: string, workspaceId: string): boolean {
    return this.getActiveSession(workspaceId) === sessionId;
  }

  getActiveSession(workspaceId: string): string | undefined {
    return this.sessionIdByWorkspace.get(workspaceId);
  }
}
