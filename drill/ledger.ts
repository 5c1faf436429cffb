import { toErrorMessage } from '@ostral/core/errors/error-message';
import { test as base, expect } from '../e2e/fixtures';

/** Prints what a drill tried and what was lost. A loss does not end the drill, so that one run shows them all. */
export class Ledger {
  readonly losses: string[] = [];

  constructor(private readonly title: string) {}

  /** `attempt` may answer a note on how it went. Whatever it throws is a loss. */
  async try(what: string, attempt: () => Promise<string | void>): Promise<void> {
    try {
      const note = await attempt();
      console.log(`ok   [${this.title}] ${what}${note ? `: ${note}` : ''}`);
    } catch (error) {
      const loss = `${what}: ${toErrorMessage(error)}`;
      this.losses.push(loss);
      console.log(`LOST [${this.title}] ${loss}`);
    }
  }
}

/** A test that fails on any loss. It depends on the driver, which then still has the logs to keep. */
export const drill = base.extend<{ ledger: Ledger }>({
  ledger: async ({ driver: _driver }, use, { title }) => {
    const ledger = new Ledger(title);
    await use(ledger);
    expect(ledger.losses, 'What was lost').toEqual([]);
  },
});
