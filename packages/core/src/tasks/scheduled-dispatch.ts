/*
 * Describes follow-ups that continue a task at a set time: as stored, as requested and as changed.
 * Input is held strictly, with a UUID for the task and a zone in `runAt`. Stored rows are read
 * with plain strings, so a status that is new to this code still parses.
 */
import { z } from 'zod';
import { todoTaskSchema } from './task';
import { dateTimeSchema, instructionSchema } from './task-input';

const SCHEDULED_TASK_DISPATCH_SLOTS = [1, 2, 3] as const;
/**
 * Taken from the slot list, so a fourth slot would raise the limit from 3 to 4.
 */
export const MAX_PENDING_SCHEDULED_DISPATCHES_PER_TASK = SCHEDULED_TASK_DISPATCH_SLOTS.length;
export const PENDING_LIMIT_REACHED_CODE = 'scheduled-task-dispatches/pending-limit-reached';

/** A one-off follow-up: at `runAt` the task is continued with the instruction. */
export const scheduledTaskDispatchSchema = z.object({
  id: z.string(),
  taskId: z.string(),
  instruction: z.string(),
  /** A note from the agent that scheduled it to the one that continues. */
  agentMessage: z.string().nullable(),
  runAt: z.string(),
  /** "scheduled" while pending. */
  status: z.string(),
  failureMessage: z.string().nullable(),
});
export type ScheduledTaskDispatch = z.output<typeof scheduledTaskDispatchSchema>;

export const dueScheduledDispatchSchema = z.object({
  dispatch: scheduledTaskDispatchSchema,
  task: todoTaskSchema,
});
export type DueScheduledDispatch = z.output<typeof dueScheduledDispatchSchema>;

export const agentMessageSchema = z.string().min(1).max(4000);

export const newScheduledDispatchSchema = z.object({
  taskId: z.uuid(),
  instruction: instructionSchema,
  agentMessage: agentMessageSchema.nullish(),
  runAt: dateTimeSchema,
});
export type NewScheduledDispatch = z.output<typeof newScheduledDispatchSchema>;

/**
 * Without `taskId`, a patch cannot move a follow-up to another task: zod drops the key.
 */
export const scheduledDispatchPatchSchema = newScheduledDispatchSchema.omit({ taskId: true }).partial();
export type ScheduledDispatchPatch = z.output<typeof scheduledDispatchPatchSchema>;
