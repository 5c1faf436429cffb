const OAUTH_PENDING_TTL_MS = 10 * 60_000;

/** The sign-ins that wait for the browser, by their state value. They live in memory only. */
export class PendingOAuthFlows<Flow> {
  private readonly flows = new Map<string, { flow: Flow; createdAt: number }>();

  register(state: string, flow: Flow): void {
    this.prune();
    this.flows.set(state, { flow, createdAt: Date.now() });
  }

  find(state: string): Flow | undefined {
    this.prune();
    return this.flows.get(state)?.flow;
  }

  delete(state: string): void {
    this.flows.delete(state);
  }

  private prune(): void {
    for (const [state, { createdAt }] of this.flows)
      if (Date.now() - createdAt > OAUTH_PENDING_TTL_MS) this.flows.delete(state);
  }
}
