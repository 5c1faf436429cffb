import { useMemo } from 'react';
import { useIntegrations, useResource } from '../../stores/data/data-hooks';
import { buildHeartbeatBrief, type HeartbeatBrief } from './heartbeat-brief';

/** Null until a sweep has left a summary or an FYI. `workspaceId` must be the window's. */
export function useHeartbeatBrief(workspaceId: string | null): HeartbeatBrief | null {
  const { data: reviewItems } = useResource('reviewItems');
  const { data: summary } = useResource('taskSweepSummary');
  const { data: integrations } = useIntegrations();
  return useMemo(() => {
    if (!workspaceId) return null;
    const brief = buildHeartbeatBrief(workspaceId, summary, reviewItems, integrations);
    return brief.generatedAt || brief.fyiSections.length > 0 ? brief : null;
  }, [workspaceId, summary, reviewItems, integrations]);
}
