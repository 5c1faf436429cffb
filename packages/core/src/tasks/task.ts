import { z } from 'zod';
import { taskProjectSchema } from './project';

/** "suggested" awaits the user's review, and "canceled" is what the user sees as dismissed. */
export const TASK_STATUS_VALUES = ['suggested', 'todo', 'in_progress', 'done', 'canceled'] as const;
export type TaskStatus = (typeof TASK_STATUS_VALUES)[number];

export const SCHEDULED_AT_SOURCES = ['user', 'agent_suggestion', 'automation'] as const;

export const todoTaskSchema = z.object({
  id: z.string(),
  workspaceId: z.string(),
  /** "heartbeat" for a sweep's suggestion, "user" for any other creator. */
  origin: z.string(),
  /** The connected account that the task came from. */
  sourceId: z.string().nullable(),
  projectId: z.string().nullable(),
  /** Not every backend embeds it: look the project up by its id when it is absent. */
  project: taskProjectSchema.nullish(),
  labelIds: z.array(z.string()),
  title: z.string(),
  description: z.string().nullable(),
  rationale: z.string().nullable(),
  goalReady: z.boolean(),
  status: z.enum(TASK_STATUS_VALUES),
  /** The task's primary session. Only the runtime update changes it. */
  sessionId: z.string().nullable(),
  scheduledAt: z.string().nullable(),
  scheduledAtSource: z.enum(SCHEDULED_AT_SOURCES).nullable(),
  createdAt: z.string(),
  updatedAt: z.string(),
});
export type TodoTask = z.output<typeof todoTaskSchema>;

export function isFinishedTask({ status }: Pick<TodoTask, 'status'>): boolean {
  return status === 'done' || status === 'canceled';
}
