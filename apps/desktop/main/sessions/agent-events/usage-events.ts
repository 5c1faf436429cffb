/*
 * Keeps a session's token figures, query counters and compaction state up to date and sends them
 * to the pages. Usage reports and query events are merged into what the session already holds, so
 * a partial report changes only what it names. A compaction resets the input figures, saves,
 * reloads the session, and only then sets the new count, from which the context window is adapted.
 */
import type { AgentEventOf, AgentUsage, SdkLifecycleEvent } from '@ostral/core/agent/agent-event';
import { formatContextWindowBeforeCompaction } from '@ostral/core/models/context-windows';
import { pickDefined } from '@ostral/core/records/pick';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import type { SessionDebugDiagnostics } from '@ostral/core/sessions/session-runtime-projection';
import { setLimitReached } from '@ostral/shared/config/llm-connections';
import { knownRecordsOf } from '../../session-runtime/tools/known-records-of';
import { adaptContextWindow } from '../build-session-instance';
import { reloadAuthoritativeSession } from '../lifecycle/read-sessions';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { isSdkQueryEvent } from '../telemetry/turn-telemetry';

const NO_QUERIES: SessionDebugDiagnostics = { queryStartedCount: 0, queryReusedCount: 0 };
/**
 * These zeros replace the input and cache figures, while the output tokens and cost in
 * `tokenUsage` stay. As no `contextInputTokens` is given, the diagnostics take it from
 * `inputTokens`, so it becomes 0 too.
 */
const NOTHING_MEASURED = { inputTokens: 0, rawInputTokens: 0, cacheReadTokens: 0, cacheCreationTokens: 0 };
const NO_USAGE = { inputTokens: 0, outputTokens: 0, totalTokens: 0, contextTokens: 0, costUsd: 0 };

function updateDiagnostics(
  { events }: SessionContext,
  session: SessionInstance,
  changes: Partial<SessionDebugDiagnostics>,
): void {
  // Later spreads win, and undefined values are dropped at the end. A change to `undefined` thus
  // clears a field, which is how a compaction resets `firstQueryAfterCompact`.
  const diagnostics = withoutUndefined({ ...NO_QUERIES, ...session.debugDiagnostics, ...changes });
  session.debugDiagnostics = diagnostics;
  events.sendUpdate(session, { kind: 'debug_diagnostics', diagnostics });
}

export function processSdkLifecycle(
  context: SessionContext,
  session: SessionInstance,
  lifecycle: SdkLifecycleEvent,
): void {
  if (!isSdkQueryEvent(lifecycle)) return;
  const { event } = lifecycle;
  const before = session.debugDiagnostics ?? NO_QUERIES;
  const counter = event === 'query_started' ? 'queryStartedCount' : 'queryReusedCount';
  // `firstQueryAfterCompact` keeps the first event after a compaction: when `query_reused` is
  // followed by `query_started`, it stays `query_reused`. Before any compaction it is left unset.
  updateDiagnostics(context, session, {
    [counter]: before[counter] + 1,
    lastQueryEvent: event,
    lastQueryAt: Date.now(),
    firstQueryAfterCompact: before.lastCompactAt ? (before.firstQueryAfterCompact ?? event) : undefined,
  });
}

export function processUsageUpdate(
  context: SessionContext,
  session: SessionInstance,
  reported: AgentUsage,
): void {
  // Without this, a figure that the report leaves undefined would overwrite the known one in the
  // spreads below.
  const usage = withoutUndefined(reported);
  session.tokenUsage = {
    ...NO_USAGE,
    ...session.tokenUsage,
    ...pickDefined(usage, ['inputTokens', 'cacheReadTokens', 'cacheCreationTokens']),
  };
  // The pages get only the figures of this report, not the merged `tokenUsage`.
  context.events.sendUpdate(session, { kind: 'usage_update', tokenUsage: usage });
  updateDiagnostics(context, session, {
    usage: {
      ...session.debugDiagnostics?.usage,
      ...usage,
      contextInputTokens: usage.contextInputTokens ?? usage.inputTokens,
      lastUsageUpdateAt: Date.now(),
    },
  });
}

export function processLimitReached(
  { connectionBinding }: SessionInstance,
  { until }: AgentEventOf<'limit_reached'>,
): void {
  const slug = getSelectedSessionConnectionSlug(connectionBinding);
  if (slug) setLimitReached(slug, until);
}

function applyAdaptiveSessionCompactionWindow({ log }: SessionContext, session: SessionInstance): void {
  const previous = session.contextWindowBeforeCompaction;
  adaptContextWindow(session, previous);
  // `adaptContextWindow` writes its outcome to the session, so a change shows only by comparing
  // with the value read before.
  if (session.contextWindowBeforeCompaction === previous) return;
  const change = [previous, session.contextWindowBeforeCompaction]
    .map(formatContextWindowBeforeCompaction)
    .join(' -> ');
  log.info(
    `adaptive_compaction_window_applied: ${change} (model=${session.model ?? 'unknown'}, compactionCount=${session.compactionCount})`,
  );
}

export async function processCompactBoundary(
  context: SessionContext,
  session: SessionInstance,
  { uuid, compactMetadata }: AgentEventOf<'compact_boundary'>,
): Promise<void> {
  knownRecordsOf(session).summarise();
  session.knownTaskNotes = undefined;
  // The count is worked out before the reload and assigned after it, so a count of 2 becomes 3
  // whatever the reload puts into the session.
  const nextCount = session.compactionCount + 1;
  // Nobody knows how long the summary is before the model has had it. The old figure would say that nothing was gained.
  if (session.tokenUsage) processUsageUpdate(context, session, NOTHING_MEASURED);
  // The reload takes the queue and the application's own rows from the sidecar.
  context.persistSession(session);
  // Holds on to the rows from before the reload, so that the replacement can be announced along
  // with what was shown until then.
  const shown = session.entries;
  await reloadAuthoritativeSession(context, session);
  session.compactionCount = nextCount;
  applyAdaptiveSessionCompactionWindow(context, session);
  context.events.emitSessionReplacement(session, shown);
  updateDiagnostics(context, session, {
    firstQueryAfterCompact: undefined,
    lastCompactAt: Date.now(),
    lastCompactBoundaryUuid: uuid,
    compactPreTokens: compactMetadata.preTokens,
    compactPostTokens: compactMetadata.postTokens,
  });
  // The save above came before the new count was set, so a second one is needed.
  context.persistSession(session);
}
