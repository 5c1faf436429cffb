/**
 * Gathers durations into running figures and lays them out as a text table. Each added duration
 * updates the totals and extremes at once and joins a bounded window of recent ones. A snapshot
 * derives the average and the percentiles, and the table is built from such snapshots.
 */
const MAX_KEPT_DURATIONS = 100;
const RULE = '─'.repeat(80);

export interface PerfStats {
  count: number;
  totalMs: number;
  minMs: number;
  maxMs: number;
  avgMs: number;
  /** The percentiles cover the last 100 durations only. */
  p50Ms: number;
  p95Ms: number;
}

/** Running statistics of one operation. */
export class DurationStats {
  private count = 0;
  private totalMs = 0;
  private minMs = Number.POSITIVE_INFINITY;
  private maxMs = 0;
  private readonly recent: number[] = [];

  add(durationMs: number): void {
    this.count += 1;
    this.totalMs += durationMs;
    this.minMs = Math.min(this.minMs, durationMs);
    this.maxMs = Math.max(this.maxMs, durationMs);
    // `push` returns the new length, so the 101st duration drops the oldest one.
    if (this.recent.push(durationMs) > MAX_KEPT_DURATIONS) this.recent.shift();
  }

  snapshot(): PerfStats {
    const { count, totalMs, minMs, maxMs } = this;
    // `toSorted` copies. Sorting in place would lose the order of arrival, by which `shift` finds
    // the oldest.
    const sorted = this.recent.toSorted((a, b) => a - b);
    // With 100 durations, p95 is index 95, the 96th smallest. With two, p50 is index 1, the
    // larger.
    const percentile = (share: number) => sorted[Math.floor(sorted.length * share)] ?? 0;
    return {
      count,
      totalMs,
      minMs,
      maxMs,
      avgMs: totalMs / count,
      p50Ms: percentile(0.5),
      p95Ms: percentile(0.95),
    };
  }
}

function formatRow(name: string, count: string, timings: string[]): string {
  return name.padEnd(40) + count.padStart(8) + timings.map((timing) => timing.padStart(10)).join('');
}

export function formatStatsTable(stats: Map<string, PerfStats>): string {
  if (stats.size === 0) return 'No performance metrics collected';
  // The largest total time comes first, although the table has no column for it.
  const rows = [...stats]
    .sort(([, a], [, b]) => b.totalMs - a.totalMs)
    .map(([name, { count, avgMs, p50Ms, p95Ms }]) =>
      formatRow(
        name,
        String(count),
        [avgMs, p50Ms, p95Ms].map((ms) => `${ms.toFixed(1)}ms`),
      ),
    );
  const header = formatRow('Operation', 'Count', ['Avg', 'P50', 'P95']);
  return ['Performance Summary:', RULE, header, RULE, ...rows, RULE].join('\n');
}
