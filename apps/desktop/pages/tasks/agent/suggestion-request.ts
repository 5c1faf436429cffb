/*
 * Asks the main process for suggestions about a list of tasks, and measures lists and plans. A
 * lost request resolves to a failed answer, so callers check `ok`.
 */
import { pick } from '@ostral/core/records/pick';
import type { BulkSuggestion } from '@ostral/core/tasks/bulk-suggestion';
import type { TodoTask } from '@ostral/core/tasks/task';
import { rpcResponse } from '../../bridge-client/requests';
import { useDataStore } from '../../stores/data/data-state';
import { answerOf } from '../actions/task-requests';
import { itemCount } from '../staging/staged-ops';

/**
 * Only these fields of a task are sent; its description, for one, is not.
 */
const SENT_FIELDS = ['id', 'title', 'status', 'scheduledAt', 'projectId', 'labelIds', 'createdAt'] as const;

export function requestSuggestions(workspaceId: string, tasks: readonly TodoTask[], query?: string) {
  const { projects, taskLabels } = useDataStore.getState();
  return answerOf(
    rpcResponse('tasks.agentSuggest', {
      workspaceId,
      query,
      tasks: tasks.map((task) => pick(task, SENT_FIELDS)),
      projects: projects.filter(({ archived }) => !archived).map(({ id, name }) => ({ id, name })),
      labels: taskLabels.map(({ id, name }) => ({ id, name })),
    }),
  );
}

/** Equal for lists that would get the same suggestions. A hash, since it is stored and the list may be long. */
export function tasksSignature(tasks: readonly TodoTask[]): string {
  // The order of the tasks counts, while labels do not. Each step stays within 32 bits: "ab" gives
  // 97 * 31 + 98 = 3105.
  let hash = 0;
  for (const { id, status, scheduledAt, projectId, title } of tasks) {
    const text = `${id}:${status}:${scheduledAt ?? ''}:${projectId ?? ''}:${title}|`;
    for (let index = 0; index < text.length; index += 1)
      hash = (Math.imul(hash, 31) + text.charCodeAt(index)) | 0;
  }
  return `${tasks.length}:${hash}`;
}

export function namedTaskIds({ ops }: BulkSuggestion): string[] {
  // An id appears twice if two ops name the same task.
  return ops.flatMap((op) => (op.kind === 'create' ? [] : op.taskIds));
}

export function isHighImpact(suggestion: BulkSuggestion): boolean {
  const created = suggestion.ops.reduce((sum, op) => sum + (op.kind === 'create' ? itemCount(op) : 0), 0);
  // The set counts a task once: two ops on one task touch 1, which is not high impact, while two
  // ops on two tasks are.
  const touched = new Set(namedTaskIds(suggestion)).size + created;
  return touched >= 3 || created >= 2 || (suggestion.ops.length >= 2 && touched >= 2);
}
