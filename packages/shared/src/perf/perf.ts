/*
 * Times operations and keeps the results in module-level state that all callers in the process
 * share. A span notes its start, collects marks and metadata, and hands a finished metric to
 * `record` when it ends. `record` decides whether the metric counts, then updates the recent list
 * and the stats of that name, calls the listener and writes a line to stderr. `start`, `measure`
 * and `measureSync` are shorter ways to open and end a span.
 */
import { safeStringify } from '@ostral/core/json/safe-stringify';
import { isDebugEnabled } from '../logging/debug';
import { DurationStats, formatStatsTable, type PerfStats } from './perf-stats';

const MAX_RECENT_METRICS = 1000;

type Metadata = Record<string, unknown>;

interface PerfMetric {
  name: string;
  startTime: number;
  endTime: number;
  duration: number;
  /**
   * `elapsed` counts from the start of the span, not from the previous mark.
   */
  marks: { name: string; time: number; elapsed: number }[];
  metadata?: Metadata;
}

interface PerfSettings {
  enabled: boolean;
  /**
   * Shorter measurements are dropped altogether, so they are missing from the counts and averages
   * too.
   */
  minDurationMs: number;
  onMetric?: (metric: PerfMetric) => void;
}

export interface PerfSpan {
  mark(name: string): void;
  setMetadata(key: string, value: unknown): void;
  elapsed(): number;
  /** Records the measurement and returns its duration. */
  end(): number;
}

const settings: PerfSettings = { enabled: false, minDurationMs: 0 };
const recentMetrics: PerfMetric[] = [];
const statsByName = new Map<string, DurationStats>();

/**
 * Settings that `changes` does not name keep their values.
 */
function configurePerfTracking(changes: Partial<PerfSettings>): void {
  Object.assign(settings, changes);
}

export function setPerfEnabled(enabled: boolean): void {
  settings.enabled = enabled;
}

/**
 * Debug mode switches timing on by itself, so `setPerfEnabled(false)` does not stop it there.
 */
function isPerfEnabled(): boolean {
  return settings.enabled || isDebugEnabled();
}

function formatMetric({ name, duration, marks, metadata }: PerfMetric): string {
  const parts = [new Date().toISOString(), '[PERF]', `${name}: ${duration.toFixed(2)}ms`];
  if (marks.length > 0)
    parts.push(`(${marks.map((mark) => `${mark.name}:${mark.elapsed.toFixed(1)}ms`).join(' → ')})`);
  if (metadata) parts.push(safeStringify(metadata));
  return parts.join(' ');
}

function record(metric: PerfMetric): void {
  // This is checked when a span ends, not when it starts. A span opened while timing was off is
  // recorded if timing is on by its end.
  if (!isPerfEnabled() || metric.duration < settings.minDurationMs) return;
  // Only this list is bounded to 1000. The stats go on counting metrics that have dropped out of
  // it.
  if (recentMetrics.push(metric) > MAX_RECENT_METRICS) recentMetrics.shift();
  const stats = statsByName.get(metric.name) ?? new DurationStats();
  statsByName.set(metric.name, stats);
  stats.add(metric.duration);
  // The listener runs synchronously inside `end`, so a slow one delays the code being timed.
  settings.onMetric?.(metric);
  process.stderr.write(`${formatMetric(metric)}\n`);
}

function span(name: string, initialMetadata?: Metadata): PerfSpan {
  const startTime = performance.now();
  const marks: PerfMetric['marks'] = [];
  // A copy, so that `setMetadata` does not change the caller's object.
  const metadata = { ...initialMetadata };
  return {
    mark(markName) {
      const time = performance.now();
      marks.push({ name: markName, time, elapsed: time - startTime });
    },
    setMetadata(key, value) {
      metadata[key] = value;
    },
    elapsed: () => performance.now() - startTime,
    // Each call records a measurement, so a span should be ended once.
    end() {
      const endTime = performance.now();
      const duration = endTime - startTime;
      record({
        name,
        startTime,
        endTime,
        duration,
        marks,
        ...(Object.keys(metadata).length > 0 && { metadata }),
      });
      return duration;
    },
  };
}

function start(name: string, metadata?: Metadata): () => number {
  // `end` can be handed out alone because it reads its state from the closure and not from `this`.
  return span(name, metadata).end;
}

async function measure<T>(name: string, operation: () => Promise<T>, metadata?: Metadata): Promise<T> {
  const end = start(name, metadata);
  try {
    // Without `await`, `finally` would run as soon as the promise existed and would time only the
    // synchronous part. A rejection is recorded and still reaches the caller.
    return await operation();
  } finally {
    end();
  }
}

function measureSync<T>(name: string, operation: () => T, metadata?: Metadata): T {
  const end = start(name, metadata);
  try {
    return operation();
  } finally {
    end();
  }
}

function getStats(): Map<string, PerfStats> {
  return new Map([...statsByName].map(([name, stats]) => [name, stats.snapshot()]));
}

function clearMetrics(): void {
  // The array is emptied in place because its binding is constant. The settings stay as they are.
  recentMetrics.length = 0;
  statsByName.clear();
}

/** In-memory timings for debugging. Unlike telemetry spans, nothing here leaves the process. */
export const perf = {
  start,
  span,
  measure,
  measureSync,
  getStats,
  getRecentMetrics: (): PerfMetric[] => [...recentMetrics],
  clearMetrics,
  formatStatsSummary: () => formatStatsTable(getStats()),
  configure: configurePerfTracking,
  setEnabled: setPerfEnabled,
  isEnabled: isPerfEnabled,
};
