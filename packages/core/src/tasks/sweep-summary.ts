/** The briefing that a workspace's latest heartbeat sweep left. It never leaves this machine. */
export interface TaskSweepSummary {
  workspaceId: string;
  heartbeatSessionId: string | null;
  /** Markdown. */
  summary: string;
  counts: Record<'created' | 'updated' | 'completed' | 'dismissed', number>;
  scannedApps: string[];
  updatedAt: string;
}
