interface SessionSwitch {
  sessionId: string;
  startTime: number;
  marks: { name: string; elapsed: number }[];
}

interface FinishedSwitch extends SessionSwitch {
  endTime: number;
  duration: number;
}

const MAX_FINISHED = 50;

function log(sessionId: string, text: string): void {
  console.info(`[perf] ${sessionId.slice(0, 8)}... ${text}`);
}

/** Measures how long the window takes to show a session that the user picked. On in debug builds only. */
class SessionSwitchTracker {
  #enabled = false;
  #current: SessionSwitch | undefined;
  #finished: FinishedSwitch[] = [];

  init(enabled: boolean): void {
    this.#enabled = enabled;
    if (enabled) console.info('[perf] Renderer performance tracking enabled');
    else this.#current = undefined;
  }

  isEnabled(): boolean {
    return this.#enabled;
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

  endSessionSwitch(sessionId: string): number | null {
    const current = this.#current;
    if (current?.sessionId !== sessionId) return null;
    const endTime = performance.now();
    const duration = endTime - current.startTime;
    this.#finished = [...this.#finished, { ...current, endTime, duration }].slice(-MAX_FINISHED);
    this.#current = undefined;
    const marks = current.marks.map(({ name, elapsed }) => `${name}:${Math.round(elapsed)}ms`).join(' → ');
    log(sessionId, `Session switch complete: ${duration.toFixed(1)}ms${marks && ` (${marks})`}`);
    return duration;
  }

  getRecentMetrics(): FinishedSwitch[] {
    return [...this.#finished];
  }

  getStats() {
    const durations = this.#finished.map(({ duration }) => duration).sort((a, b) => a - b);
    const count = durations.length;
    if (count === 0) return null;
    return {
      count,
      avgMs: durations.reduce((sum, duration) => sum + duration) / count,
      p50Ms: durations[Math.floor(count * 0.5)],
      p95Ms: durations[Math.floor(count * 0.95)],
      minMs: durations[0],
      maxMs: durations.at(-1),
    };
  }

  clear(): void {
    this.#current = undefined;
    this.#finished = [];
  }
}

export const sessionSwitchTracker = new SessionSwitchTracker();
