/*
 * Builds complete task and project records for tests, with fixed defaults in workspace "one"; a
 * task's id serves as its title too, and a project's name as its id.
 */
import type { TaskProject } from '@ostral/core/tasks/project';
import type { TodoTask } from '@ostral/core/tasks/task';

/**
 * `fields` is spread last, so it can replace any default, even the id.
 */
export function taskRecord(id: string, fields: Partial<TodoTask> = {}): TodoTask {
  return {
    id,
    workspaceId: 'one',
    origin: 'user',
    sourceId: null,
    projectId: null,
    labelIds: [],
    title: id,
    description: null,
    rationale: null,
    goalReady: false,
    status: 'todo',
    sessionId: null,
    scheduledAt: null,
    scheduledAtSource: null,
    createdAt: '2027-01-01T00:00:00.000Z',
    updatedAt: '2027-01-01T00:00:00.000Z',
    ...fields,
  };
}

export function projectRecord(name: string, archived = false): TaskProject {
  return { id: name, workspaceId: 'one', name, icon: null, archived, taskCount: 0 };
}
