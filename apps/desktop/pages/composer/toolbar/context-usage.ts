/*
 * Turns token counts and compaction data into the short texts of the context badge and the
 * compaction state. The functions are free of state and use the clock only as a default, so they
 * can be called at each render. Those that describe usage or a compaction return undefined when
 * there is nothing to tell yet, which callers use to draw nothing.
 */
import type { SessionDebugDiagnostics } from '@ostral/core/sessions/session-runtime-projection';
import type { ContextStatus } from '../composer-props';

const AFTER_COMPACT = {
  query_reused: 'stream reused after compact',
  query_started: 'query started after compact',
};

/**
 * 950 stays "950", 1500 becomes "1.5k", 45_300 becomes "45k" and 1_200_000 becomes "1.2M". The
 * decimal is dropped from 10_000 up to keep the text short.
 */
export function formatContextTokens(count: number): string {
  if (count >= 1_000_000) return `${(count / 1_000_000).toFixed(1)}M`;
  return count >= 1000 ? `${(count / 1000).toFixed(count < 10_000 ? 1 : 0)}k` : String(count);
}

export function formatElapsedAgo(time: number, now = Date.now()): string {
  // A time slightly ahead of the clock counts as 0 seconds and not as a negative age. Each unit is
  // rounded from the one before: 90 seconds give "2m ago". Hours are the largest unit, so two days
  // read "48h ago".
  const seconds = Math.max(0, Math.round((now - time) / 1000));
  if (seconds < 60) return `${seconds}s ago`;
  const minutes = Math.round(seconds / 60);
  return minutes < 60 ? `${minutes}m ago` : `${Math.round(minutes / 60)}h ago`;
}

export function buildContextDiagnosticLines(diagnostics: SessionDebugDiagnostics | undefined): string[] {
  const { lastQueryEvent, lastCompactAt, firstQueryAfterCompact } = diagnostics ?? {};
  const lines = lastQueryEvent ? [`last query: ${lastQueryEvent.replace('query_', '')}`] : [];
  // A compaction adds two lines, its age and what followed it. As long as no query has come after
  // it, the second line says so.
  if (lastCompactAt)
    lines.push(
      `compact: ${formatElapsedAgo(lastCompactAt)}`,
      firstQueryAfterCompact ? AFTER_COMPACT[firstQueryAfterCompact] : 'waiting for post-compact query',
    );
  return lines;
}

/** Nothing before the first usage report. */
export function describeContextUsage({ inputTokens = 0, contextMaxTokens, isCompacting }: ContextStatus) {
  if (inputTokens <= 0) return undefined;
  const used = formatContextTokens(inputTokens);
  const compacting = isCompacting ? 'compacting now' : undefined;
  // A missing or zero size cannot be divided by, so the badge falls back to the bare count. A
  // running compaction takes precedence over the note about the unknown size.
  if (!contextMaxTokens)
    return { text: used, summary: `${used} tokens used`, note: compacting ?? 'context size unknown' };
  // Capped at 99, so the badge never reads 100%: 50_000 of 200_000 gives 25%, while 199_500 would
  // round to 100 and shows 99%.
  const percent = Math.min(99, Math.round((inputTokens / contextMaxTokens) * 100));
  return {
    text: `${percent}%`,
    summary: `${used} / ${formatContextTokens(contextMaxTokens)} tokens used`,
    note: compacting,
  };
}

/** How the last compaction went; nothing before the first. */
export function describeCompactionState({
  lastCompactAt,
  firstQueryAfterCompact,
  compactPreTokens,
  usage,
}: SessionDebugDiagnostics): string | undefined {
  if (!lastCompactAt) return undefined;
  const states = { query_reused: 'reused stream', query_started: 'started query' };
  const state = firstQueryAfterCompact ? states[firstQueryAfterCompact] : 'waiting';
  // Measures the present context against its size before the compaction. With 100_000 tokens
  // before, 80_000 or more now counts as high. If either figure is missing the state stands
  // without the remark.
  const isContextHigh = compactPreTokens && usage && usage.contextInputTokens >= compactPreTokens * 0.8;
  return isContextHigh ? `${state}; context high` : state;
}
