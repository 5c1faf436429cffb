import type { IpcResponse } from '@ostral/contract/envelope';
import type { TasksResource } from '@ostral/contract/resources/tasks';
import type { TodoTask } from '@ostral/core/tasks/task';
import type { TaskCommand } from '@ostral/core/tasks/task-command';
import { resourceResponse } from '../../bridge-client/requests';
import {
  newPlaceholderId,
  settlePlaceholder,
  showChangedTask,
  showPlaceholder,
} from '../../stores/data/task-cache';
import { toIpcError } from '../../stores/data/to-ipc-error';
import { getWorkspaceId } from '../../stores/workspace/workspace-state';
import { appToast } from '../../ui/app-toast';

export type TaskInput = TasksResource['create']['params'];

/** A request that the bridge itself lost is a failed answer like any other. */
export function answerOf<Data>(request: Promise<IpcResponse<Data>>): Promise<IpcResponse<Data>> {
  return request.catch((thrown: unknown) => ({ ok: false, error: toIpcError(thrown) }));
}

/** The answer's data. For a failure there is none, and the user is told. */
export async function dataOrToast<Data>(
  request: Promise<IpcResponse<Data>>,
  failure: string,
): Promise<Data | undefined> {
  const answer = await answerOf(request);
  if (answer.ok) return answer.data;
  appToast.error(failure, { description: answer.error.message || undefined });
  return undefined;
}

function placeholderFor(input: TaskInput): TodoTask {
  const now = new Date().toISOString();
  return {
    id: newPlaceholderId(),
    workspaceId: input.workspaceId ?? '',
    origin: 'user',
    sourceId: null,
    projectId: input.projectId ?? null,
    labelIds: input.labelIds ?? [],
    title: input.title,
    description: input.description ?? null,
    rationale: null,
    goalReady: false,
    status: 'todo',
    sessionId: null,
    scheduledAt: input.scheduledAt ?? null,
    scheduledAtSource: null,
    createdAt: now,
    updatedAt: now,
  };
}

// Neither request refetches the list: its answer is shown at once, and the main process announces the change.

/** The task shows before the answer, and goes again if it is refused. By default it is for the workspace that is shown. */
export async function requestNewTask(fields: TaskInput): Promise<IpcResponse<TodoTask>> {
  const shown = getWorkspaceId() ?? undefined;
  const input = { workspaceId: shown, ...fields };
  const placeholder = placeholderFor(input);
  if (input.workspaceId === shown) showPlaceholder(placeholder);
  const answer = await answerOf(resourceResponse('tasks', 'create', input));
  settlePlaceholder(placeholder.id, answer.ok ? answer.data : undefined);
  return answer;
}

export async function requestTaskCommand(command: TaskCommand): Promise<IpcResponse<TodoTask>> {
  const answer = await answerOf(resourceResponse('tasks', 'run', command));
  if (!answer.ok) return answer;
  const task = 'item' in answer.data ? answer.data.item : answer.data;
  showChangedTask(task);
  return { ok: true, data: task };
}
