/**
 * Times one session switch at a time, from its start through named marks to its end, and logs each
 * step to the console. A new start replaces an unfinished switch, and a mark or end for any other
 * session id is ignored, so late calls from a session already left do not spoil the figures. While
 * tracking is off no switch is ever begun, and marks and ends stop at that same check.
 */
interface SessionSwitch {
  sessionId: string;
  startTime: number;
  marks: { name: string; elapsed: number }[];
}

function log(sessionId: string, text: string): void {
  console.info(`[perf] ${sessionId.slice(0, 8)}... ${text}`);
}

/** Measures how long the window takes to show a session that the user picked. On in debug builds only. */
class SessionSwitchTracker {
  #enabled = false;
  #current: SessionSwitch | undefined;

  init(enabled: boolean): void {
    this.#enabled = enabled;
    if (enabled) console.info('[perf] Renderer performance tracking enabled');
    else this.#current = undefined;
  }

  startSessionSwitch(sessionId: string): void {
    if (!this.#enabled) return;
    this.#current = { sessionId, startTime: performance.now(), marks: [] };
    log(sessionId, 'session-list.tap: 0.0ms');
  }

  markSessionSwitch(sessionId: string, name: string): void {
    if (this.#current?.sessionId !== sessionId) return;
    const elapsed = performance.now() - this.#current.startTime;
    this.#current.marks.push({ name, elapsed });
    log(sessionId, `${name}: ${elapsed.toFixed(1)}ms`);
  }

  endSessionSwitch(sessionId: string): void {
    const current = this.#current;
    if (current?.sessionId !== sessionId) return;
    const duration = performance.now() - current.startTime;
    this.#current = undefined;
    // Each mark counts from the start, not from the mark before: 12.4 and 80.6 give `a:12ms →
    // b:81ms`.
    const marks = current.marks.map(({ name, elapsed }) => `${name}:${Math.round(elapsed)}ms`).join(' → ');
    log(sessionId, `Session switch complete: ${duration.toFixed(1)}ms${marks && ` (${marks})`}`);
  }
}

export const sessionSwitchTracker = new SessionSwitchTracker();
