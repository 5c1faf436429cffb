/*
 * Holds the rules for tasks that are created, changed or filtered. The field rules in `taskFields`
 * are built into the larger schemas, and `placement` is spread into both the new task and the
 * patch, so a change there reaches both. The title rule only measures its text, while trimming and
 * cutting is left to `normalizeTaskTitle`.
 */
import { z } from 'zod';
import { SCHEDULED_AT_SOURCES, TASK_STATUS_VALUES } from './task';

export const MAX_TASK_TITLE_CHARS = 160;
export const MAX_TASK_DESCRIPTION_CHARS = 12_000;

/**
 * The cut can fall right after a space, hence the second trim, which may leave 159 characters.
 * Blank text gives an empty title, which `taskFields.title` refuses.
 */
export function normalizeTaskTitle(text: string): string {
  return text.trim().slice(0, MAX_TASK_TITLE_CHARS).trimEnd();
}

/** With "Z" or an offset: a time without one would mean something else on each machine. */
export const dateTimeSchema = z.iso.datetime({
  offset: true,
  error: 'Expected a time with "Z" or an offset, such as 2026-03-31T09:00:00+02:00',
});

/**
 * Trims before it measures, so an instruction of spaces alone fails as empty.
 */
export const instructionSchema = z.string().trim().min(1).max(12_000);

/** The limits that the pages, the agent's tools and the local backend all apply. */
export const taskFields = {
  title: z.string().min(1).max(MAX_TASK_TITLE_CHARS),
  description: z.string().min(1).max(MAX_TASK_DESCRIPTION_CHARS),
  rationale: z.string().min(1).max(2000),
  status: z.enum(TASK_STATUS_VALUES),
  labelIds: z.array(z.string().min(1).max(128)).max(20),
};

const placement = {
  projectId: z.uuid().nullish(),
  labelIds: taskFields.labelIds.nullish(),
  scheduledAt: dateTimeSchema.nullish(),
  scheduledAtSource: z.enum(SCHEDULED_AT_SOURCES).nullish(),
};

export const newTaskSchema = z.object({
  workspaceId: z.string().min(1),
  title: taskFields.title,
  description: taskFields.description.optional(),
  rationale: taskFields.rationale.optional(),
  sourceId: z.uuid().nullish(),
  ...placement,
});
export type NewTask = z.output<typeof newTaskSchema>;

/** An absent field stays as it is, and null clears one. */
export const taskPatchSchema = z.object({
  title: taskFields.title.optional(),
  description: taskFields.description.nullish(),
  rationale: taskFields.rationale.nullish(),
  status: taskFields.status.optional(),
  ...placement,
});
export type TaskPatch = z.output<typeof taskPatchSchema>;

/**
 * Both fields must be given here: a null `sessionId` passes, an absent one does not.
 */
export const taskRuntimePatchSchema = z.object({
  status: taskFields.status,
  sessionId: z.string().min(1).nullable(),
});
export type TaskRuntimePatch = z.output<typeof taskRuntimePatchSchema>;

export const taskFiltersSchema = z
  .object({
    status: taskFields.status,
    projectId: z.uuid(),
    labelId: z.string().min(1).max(128),
    sourceId: z.uuid(),
    /** Inclusive. */
    scheduledAtFrom: dateTimeSchema,
    /** Exclusive. */
    scheduledAtBefore: dateTimeSchema,
  })
  .partial();
export type TaskFilters = z.output<typeof taskFiltersSchema>;
