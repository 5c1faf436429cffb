/*
 * Writes a submission's log lines, merging the facts learned so far, the time since the start and
 * the line's own fields.
 */
import { toError } from '@ostral/core/errors/error-message';
import { ipcLog } from '@ostral/shared/logging/logger';

type Fields = Record<string, unknown>;

/** The log of one submission. Every line carries what is known of the report so far. */
export class ReportLog {
  private readonly startedAt = Date.now();

  constructor(private known: Fields) {}

  learn(fields: Fields): void {
    // Later facts replace earlier ones under the same key, as when a resumed report sets uploadApi
    // again.
    this.known = { ...this.known, ...fields };
  }

  step(event: string, fields?: Fields): void {
    ipcLog.debug(`[bug-report] ${event}`, this.describe(fields));
  }

  failure(event: string, thrown: unknown, fields?: Fields): void {
    const { name, message } = toError(thrown);
    ipcLog.error(
      `[bug-report] ${event}`,
      this.describe({ ...fields, errorName: name, errorMessage: message }),
    );
  }

  private describe(fields?: Fields): Fields {
    // The line's own fields come last and win over known ones of the same name.
    return { ...this.known, elapsedMs: Date.now() - this.startedAt, ...fields };
  }
}
