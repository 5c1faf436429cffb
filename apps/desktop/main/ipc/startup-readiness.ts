import type { ReadinessKey } from './handlers';

/** A signal that settles once and stays settled. */
class InitGate {
  private readonly outcome = Promise.withResolvers<void>();

  constructor() {
    // A gate that fails while nobody waits is not an unhandled rejection.
    this.outcome.promise.catch(() => {});
  }

  wait(): Promise<void> {
    return this.outcome.promise;
  }

  markReady(): void {
    this.outcome.resolve();
  }

  markFailed(error: unknown): void {
    this.outcome.reject(error);
  }
}

/** The start-up stages that requests can wait for. */
export class StartupReadiness {
  private readonly gates: ReadonlyMap<ReadinessKey, InitGate>;

  constructor(keys: readonly ReadinessKey[]) {
    this.gates = new Map(keys.map((key) => [key, new InitGate()]));
  }

  waitFor(key: ReadinessKey): Promise<void> {
    return this.gate(key).wait();
  }

  async waitForAll(keys: readonly ReadinessKey[] = []): Promise<void> {
    await Promise.all(keys.map((key) => this.waitFor(key)));
  }

  markReady(key: ReadinessKey): void {
    this.gate(key).markReady();
  }

  markFailed(key: ReadinessKey, error: unknown): void {
    this.gate(key).markFailed(error);
  }

  private gate(key: ReadinessKey): InitGate {
    const gate = this.gates.get(key);
    if (!gate) throw new Error(`Unknown readiness key: ${key}`);
    return gate;
  }
}
