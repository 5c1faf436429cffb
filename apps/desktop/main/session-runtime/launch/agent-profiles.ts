export type AgentId = 'heartbeat' | 'task' | 'general';

interface AgentProfile {
  /** Whether the tools for waking up, monitoring, asking and waiting for the user may be used. */
  ostralSchedulingTools: 'blocked' | 'available';
}

interface SessionWork {
  isHeartbeatSweep: boolean;
  /** Nobody watches the turn, and a question would wait for ever. */
  isUnattended?: boolean;
  todoTaskId?: string;
}

const UNATTENDED: AgentProfile = { ostralSchedulingTools: 'blocked' };

const AGENT_PROFILES: Record<AgentId, AgentProfile> = {
  // Also owns scheduling across tasks.
  heartbeat: UNATTENDED,
  // Advances one task, through that task's own tools.
  task: { ostralSchedulingTools: 'blocked' },
  general: { ostralSchedulingTools: 'available' },
};

const LOCAL_CLAUDE_SDK_SCHEDULING_TOOLS = [
  'Monitor',
  'RemoteTrigger',
  'PushNotification',
  'AskUserQuestion',
  'mcp__session__browser_wait_for_user',
];

export function resolveAgentId({ isHeartbeatSweep, todoTaskId }: SessionWork): AgentId {
  if (isHeartbeatSweep) return 'heartbeat';
  return todoTaskId ? 'task' : 'general';
}

export function resolveAgentProfile(work: SessionWork): AgentProfile {
  return work.isUnattended ? UNATTENDED : AGENT_PROFILES[resolveAgentId(work)];
}

export function localClaudeAgentBlockedToolNames(profile: AgentProfile): string[] {
  return profile.ostralSchedulingTools === 'blocked' ? [...LOCAL_CLAUDE_SDK_SCHEDULING_TOOLS] : [];
}
