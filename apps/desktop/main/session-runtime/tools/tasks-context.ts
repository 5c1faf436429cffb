/*
 * Makes the context for the tasks server, either from a turn or from the fields of a planned
 * contract. Both ways end in taskContextFromContract, so its check of the task id holds for both.
 */
import { resolveAgentId } from '../launch/agent-profiles';
import type { TasksServerContext } from '../ports';
import type { TasksBinding } from './product-tool-plan';

interface TurnIdentity {
  isHeartbeatSweep: boolean;
  todoTaskId?: string;
  workspaceId: string;
  sessionId: string;
}

/**
 * Translates an agent id into a context kind, so 'task' gives 'taskAttached'.
 */
const CONTEXT_KINDS = { heartbeat: 'heartbeat', task: 'taskAttached', general: 'standalone' } as const;

export function taskContextFromContract({
  contextKind: kind,
  workspaceId,
  sessionId,
  taskId,
}: Omit<TasksBinding, 'kind'>): TasksServerContext {
  // Here the session's id travels as heartbeatSessionId.
  if (kind === 'heartbeat') return { kind, workspaceId, heartbeatSessionId: sessionId };
  if (kind === 'standalone') return { kind, workspaceId, sessionId };
  // An empty id counts as missing too.
  if (!taskId) throw new Error('Task-attached tool contract is missing taskId');
  return { kind, workspaceId, sessionId, taskId };
}

export function resolveTasksServerContext(turn: TurnIdentity): TasksServerContext {
  const { workspaceId, sessionId, todoTaskId: taskId } = turn;
  return taskContextFromContract({
    contextKind: CONTEXT_KINDS[resolveAgentId(turn)],
    workspaceId,
    sessionId,
    taskId,
  });
}
