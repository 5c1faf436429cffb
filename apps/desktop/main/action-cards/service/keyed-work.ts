/** Lets callers who ask for the same thing at the same time share one operation and its outcome. */
export class SharedWork<Outcome> {
  private readonly running = new Map<string, Promise<Outcome>>();

  join(key: string, start: () => Promise<Outcome>): Promise<Outcome> {
    const work = this.running.get(key) ?? start().finally(() => this.running.delete(key));
    this.running.set(key, work);
    return work;
  }
}

/** Runs the operations of one key one after another, in the order in which they were asked for. */
export class OrderedWork {
  private readonly tails = new Map<string, Promise<unknown>>();

  /** Waits for all that has been asked for. */
  async settled(): Promise<void> {
    await Promise.allSettled(this.tails.values());
  }

  async run<Outcome>(key: string, operation: () => Promise<Outcome>): Promise<Outcome> {
    const work = (this.tails.get(key) ?? Promise.resolve()).then(operation, operation);
    this.tails.set(key, work);
    try {
      return await work;
    } finally {
      if (this.tails.get(key) === work) this.tails.delete(key);
    }
  }
}
