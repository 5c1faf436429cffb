import { withDeadline } from '@ostral/core/async/with-deadline';

/** A server can stay silent for hours, as behind a VPN that is off, and must not hold up every message. */
const SILENT_BEFORE_WAIT_MS = 500;

/** A server that a message has waited for in vain is hardly waited for again until it is heard from. */
export class SilentServers<Answer> {
  private readonly silentSince = new Map<string, number>();

  constructor(private readonly isSilence: (answer: Answer, waitedMs: number) => boolean) {}

  /** Undefined when it is not waited for. An answer that comes too late for this message still counts for the next. */
  waitFor(id: string, ask: () => Promise<Answer>, lastHeardAt = 0): Promise<Answer | undefined> {
    const wasSilent = (this.silentSince.get(id) ?? -Infinity) >= lastHeardAt;
    const askedAt = performance.now();
    const asked = ask().then((answer) => {
      if (this.isSilence(answer, performance.now() - askedAt)) this.silentSince.set(id, Date.now());
      else this.silentSince.delete(id);
      return answer;
    });
    return wasSilent ? withDeadline(asked, SILENT_BEFORE_WAIT_MS) : asked;
  }
}
