/**
 * Lists a workspace's tasks that carry the label; without a workspace, or with a blank label id,
 * the list is empty.
 */
export function tasksForLabel<Task extends { workspaceId: string; labelIds: readonly string[] }>(
  tasks: readonly Task[],
  labelId: string,
  workspaceId: string | null,
): Task[] {
  if (!workspaceId || !labelId.trim()) return [];
  return tasks.filter((task) => task.workspaceId === workspaceId && task.labelIds.includes(labelId));
}
