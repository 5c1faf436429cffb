import type { BulkSuggestion } from '@ostral/core/tasks/bulk-suggestion';
import type { TodoTask } from '@ostral/core/tasks/task';

export interface AgentSuggestRequest {
  workspaceId: string;
  /** Without one, the plans are for the list as a whole. */
  query?: string;
  tasks: Pick<TodoTask, 'id' | 'title' | 'status' | 'scheduledAt' | 'projectId' | 'labelIds' | 'createdAt'>[];
  /** Those that are not archived. */
  projects: { id: string; name: string }[];
  labels: { id: string; name: string }[];
}

export interface TasksRpc {
  /** At most three plans, which name only what the request listed. Changes nothing. */
  'tasks.agentSuggest': { params: AgentSuggestRequest; result: { suggestions: BulkSuggestion[] } };
}
