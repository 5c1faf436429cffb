/** Waits for the user's answers by request id. The answer, an abort and a clean-up race; the first one wins. */
export class PendingAnswers<Answer> {
  private readonly waits = new Map<string, (answer?: Answer) => void>();

  /** `onWithdrawn` hears of each request that was presented and then got no answer. */
  constructor(private readonly onWithdrawn: (requestId: string) => void) {}

  get size(): number {
    return this.waits.size;
  }

  /** Calls `present` once the wait is registered. Gives nothing when cancelled, and fails when `present` throws. */
  async wait(requestId: string, signal: AbortSignal, present: () => void): Promise<Answer | undefined> {
    if (signal.aborted) return undefined;
    const { promise, resolve } = Promise.withResolvers<Answer | undefined>();
    const cancel = () => this.settle(requestId);
    this.waits.set(requestId, resolve);
    signal.addEventListener('abort', cancel, { once: true });
    try {
      present();
      const answer = await promise;
      if (answer === undefined) this.onWithdrawn(requestId);
      return answer;
    } finally {
      signal.removeEventListener('abort', cancel);
      this.waits.delete(requestId);
    }
  }

  /** False when nothing waits under this id. */
  settle(requestId: string, answer?: Answer): boolean {
    this.waits.get(requestId)?.(answer);
    return this.waits.delete(requestId);
  }

  cancelAll(): void {
    for (const requestId of this.waits.keys()) this.settle(requestId);
  }
}
