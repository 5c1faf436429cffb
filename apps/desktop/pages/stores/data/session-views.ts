/*
 * Sorts sessions into the workspace's saved views. Each view's expression is compiled to a test,
 * and a session's metadata is flattened into the variables that those tests read.
 */
import { useMemo } from 'react';
import type { SessionListMeta } from '../session/session-list-meta';
import { useResource } from './data-hooks';
import { compileViewExpression } from './view-expression';

/** The variables that a view's expression may name. */
function toViewEvaluationContext(meta: SessionListMeta) {
  const labels = meta.label ? [meta.label] : [];
  const lastMessageRole: string = meta.lastMessageRole ?? '';
  // Missing metadata gets a neutral value, because a variable that is undefined makes the whole
  // expression fail. A session without messages has `lastUsedAt` 0, for which `daysSince` gives 0,
  // so `daysSince(lastUsedAt) > 7` does not hold.
  return {
    name: meta.name ?? '',
    preview: meta.preview ?? '',
    model: meta.model ?? '',
    lastMessageRole,
    lastUsedAt: meta.lastMessageAt ?? 0,
    createdAt: meta.createdAt ?? 0,
    messageCount: meta.messageCount,
    labels,
    labelCount: labels.length,
    isFlagged: meta.isFlagged ?? false,
    hasUnread: meta.hasUnread ?? false,
    isProcessing: meta.sessionState !== 'idle',
    hasPendingPlan: lastMessageRole === 'plan',
    tokenUsage: {
      inputTokens: 0,
      outputTokens: 0,
      totalTokens: 0,
      costUsd: 0,
      contextTokens: 0,
      ...meta.tokenUsage,
    },
  };
}

/** The workspace's saved views. `evaluateSession` answers those that a session belongs to. */
export function useViews() {
  const { data: viewConfigs, loading: isLoading, refetch: refresh } = useResource('views');
  // Compiled once per list of views, so the parsed trees are reused across sessions and
  // `evaluateSession` keeps its identity until the list changes.
  const evaluateSession = useMemo(() => {
    const compiled = viewConfigs.map((view) => ({ view, holds: compileViewExpression(view.expression) }));
    return (meta: SessionListMeta) => {
      const context = toViewEvaluationContext(meta);
      return compiled.filter(({ holds }) => holds(context)).map(({ view }) => view);
    };
  }, [viewConfigs]);
  return { viewConfigs, isLoading, evaluateSession, refresh };
}
