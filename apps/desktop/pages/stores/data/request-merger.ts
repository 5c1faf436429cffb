/** Keeps traffic to one running and one pending request per key, whatever the rate of invalidations. */
export class RequestMerger {
  readonly #running = new Map<string, { dirty: boolean; done: Promise<void> }>();

  /** Starts the task, or joins the one that runs under the key. */
  join(key: string, task: () => Promise<void>): Promise<void> {
    const running = this.#running.get(key);
    if (running) return running.done;
    const flight = { dirty: false, done: Promise.resolve() };
    const isCurrent = () => this.#running.get(key) === flight;
    const run = async () => {
      try {
        do {
          flight.dirty = false;
          await task();
        } while (flight.dirty && isCurrent());
      } finally {
        if (isCurrent()) this.#running.delete(key);
      }
    };
    this.#running.set(key, flight);
    flight.done = run();
    return flight.done;
  }

  /** Like `join`, but a running task may have read too early, so it runs once more when it ends. */
  refresh(key: string, task: () => Promise<void>): Promise<void> {
    const running = this.#running.get(key);
    if (running) running.dirty = true;
    return this.join(key, task);
  }

  /** Lets the next request of every key start afresh. Running tasks finish, and are not repeated. */
  forget(): void {
    this.#running.clear();
  }
}
