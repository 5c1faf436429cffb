/** A guard that drops, rather than queues, a task offered while another runs. */
export function createSingleFlight() {
  let pending = false;
  return {
    get pending() {
      return pending;
    },
    async run<Result>(task: () => Promise<Result>): Promise<Result | undefined> {
      if (pending) return undefined;
      pending = true;
      try {
        return await task();
      } finally {
        pending = false;
      }
    },
  };
}
