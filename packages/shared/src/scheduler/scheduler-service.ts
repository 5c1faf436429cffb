import { reportError } from '../logging/error-reporter';
import { followSystemTimezone } from './follow-system-timezone';

const MINUTE_MS = 60_000;
const DAY_NAMES = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'] as const;

/** The local clock at a tick. */
export interface SchedulerTickPayload {
  /** ISO 8601, in UTC. */
  timestamp: string;
  /** "HH:MM". */
  localTime: string;
  hour: number;
  minute: number;
  /** 0 is Sunday. */
  dayOfWeek: number;
  dayName: (typeof DAY_NAMES)[number];
}

/** Each timer answers its own cancellation. */
export interface SchedulerClock {
  now(): Date;
  after(ms: number, run: () => void): () => void;
  every(ms: number, run: () => void): () => void;
}

const systemClock: SchedulerClock = {
  now: () => new Date(),
  after(ms, run) {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  },
  every(ms, run) {
    const timer = setInterval(run, ms);
    return () => clearInterval(timer);
  },
};

function describeTick(now: Date): SchedulerTickPayload {
  const hour = now.getHours();
  const minute = now.getMinutes();
  return {
    timestamp: now.toISOString(),
    localTime: [hour, minute].map((part) => String(part).padStart(2, '0')).join(':'),
    hour,
    minute,
    dayOfWeek: now.getDay(),
    dayName: DAY_NAMES[now.getDay()] ?? 'Sun',
  };
}

/** Calls its owner at every full minute. A minute is skipped while the previous call still runs. */
export class SchedulerService {
  private cancelTimer: (() => void) | undefined;
  private isTicking = false;

  constructor(
    private readonly onTick: (payload: SchedulerTickPayload) => Promise<void>,
    private readonly clock: SchedulerClock = systemClock,
  ) {}

  /** The first tick comes at the next minute boundary, never at once. */
  start(): void {
    if (this.cancelTimer) return;
    const now = this.clock.now();
    this.cancelTimer = this.clock.after(MINUTE_MS - now.getSeconds() * 1000 - now.getMilliseconds(), () => {
      this.cancelTimer = this.clock.every(MINUTE_MS, () => void this.tick());
      void this.tick();
    });
  }

  /** A tick that is running finishes. */
  stop(): void {
    this.cancelTimer?.();
    this.cancelTimer = undefined;
  }

  /** Never rejects. */
  async tick(): Promise<void> {
    if (this.isTicking) return;
    this.isTicking = true;
    followSystemTimezone();
    try {
      await this.onTick(describeTick(this.clock.now()));
    } catch (error) {
      reportError(error, { 'error.type': 'scheduler_tick_failed' });
    } finally {
      this.isTicking = false;
    }
  }
}
