/*
 * Gives each call a number and keeps its resolver under it until `settle` brings the answer.
 * Numbers are unique within one instance only.
 */
import { type Answer, unwrapAnswer } from '@ostral/contract/bridge/transport';

/** Matches answers, which come in any order, to their calls. */
export class PendingCalls {
  readonly #waiting = new Map<number, (answer: Answer) => void>();
  #lastId = 0;

  async call(send: (id: number) => void): Promise<unknown> {
    const id = ++this.#lastId;
    try {
      return unwrapAnswer(
        await new Promise<Answer>((resolve) => {
          // Stored before sending, so that an answer arriving during `send` finds it.
          this.#waiting.set(id, resolve);
          send(id);
        }),
      );
    } finally {
      // Also reached when `send` throws, so a failed call leaves no entry.
      this.#waiting.delete(id);
    }
  }

  settle(id: number, answer: Answer): void {
    this.#waiting.get(id)?.(answer);
  }
}
