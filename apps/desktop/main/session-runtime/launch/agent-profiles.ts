export type AgentId = 'heartbeat' | 'task' | 'general';

interface AgentProfile {
  /** Whether the engine's own tools for waking up, monitoring and asking may be used. */
  ostralSchedulingTools: 'blocked' | 'available';
}

interface SessionWork {
  isHeartbeatSweep: boolean;
  todoTaskId?: string;
}

const AGENT_PROFILES: Record<AgentId, AgentProfile> = {
  // Runs unattended, and owns scheduling across tasks.
  heartbeat: { ostralSchedulingTools: 'blocked' },
  // Advances one task, through that task's own tools.
  task: { ostralSchedulingTools: 'blocked' },
  general: { ostralSchedulingTools: 'available' },
};

const LOCAL_CLAUDE_SDK_SCHEDULING_TOOLS = ['Monitor', 'RemoteTrigger', 'PushNotification', 'AskUserQuestion'];

export function resolveAgentId({ isHeartbeatSweep, todoTaskId }: SessionWork): AgentId {
  if (isHeartbeatSweep) return 'heartbeat';
  return todoTaskId ? 'task' : 'general';
}

export function resolveAgentProfile(work: SessionWork): AgentProfile {
  return AGENT_PROFILES[resolveAgentId(work)];
}

export function localClaudeAgentBlockedToolNames(profile: AgentProfile): string[] {
  return profile.ostralSchedulingTools === 'blocked' ? [...LOCAL_CLAUDE_SDK_SCHEDULING_TOOLS] : [];
}
