import { setImmediate as nextTask } from 'node:timers/promises';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { mainLog } from '@ostral/shared/logging/logger';

const QUIT_STEP_LIMIT_MS = 5000;

interface LongRunningService {
  name: string;
  /** Runs once the first windows are open. Gated requests wait for it, and answer its failure. */
  start?(): unknown;
  /** Writes out what is pending. Runs at quit before the stops, and again after them. */
  flush?(): unknown;
  /** Runs at quit, also when `start` never ran. */
  stop?(): unknown;
  /** For a stop that has to finish something. */
  stopLimitMs?: number;
  /** Whether agent work is under way that a restart would cut off. */
  isBusy?(): boolean;
}

/** The services that start with the session runtime and end at quit, in the order they were added. */
export class Lifecycle {
  private readonly services: LongRunningService[] = [];
  /** Set by the first quit request, for good. */
  isQuitting = false;

  add(service: LongRunningService): void {
    this.services.push(service);
  }

  async start(): Promise<void> {
    for (const service of this.services) {
      // The first windows are loading, and wait for this process at every step.
      await nextTask();
      if (!this.isQuitting) await service.start?.();
    }
  }

  isBusy(): boolean {
    return this.services.some((service) => service.isBusy?.());
  }

  /** Never fails and never hangs: no service may keep the others, or the quit, waiting. */
  async shutDown(): Promise<void> {
    await this.flush();
    await this.runAll('stop');
    // Stopping an agent writes too.
    await this.flush();
  }

  flush(): Promise<void> {
    return this.runAll('flush');
  }

  private async runAll(step: 'flush' | 'stop'): Promise<void> {
    await Promise.all(
      this.services.map(async (service) => {
        try {
          const finished = await withDeadline(
            Promise.resolve(service[step]?.()).then(() => true),
            (step === 'stop' && service.stopLimitMs) || QUIT_STEP_LIMIT_MS,
          );
          if (!finished) mainLog.warn(`Gave up waiting to ${step} ${service.name}`);
        } catch (error) {
          mainLog.error(`Failed to ${step} ${service.name}:`, error);
        }
      }),
    );
  }
}
