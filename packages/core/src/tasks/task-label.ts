/*
 * Checks labels as they are read, created and changed. New labels and patches share `labelInput`,
 * so a name is trimmed and then held to 80 characters in both.
 */
import { z } from 'zod';

/** Labels belong to the user, not to a workspace. */
export const taskLabelSchema = z.object({ id: z.string(), name: z.string(), icon: z.string().nullable() });
export type TaskLabel = z.output<typeof taskLabelSchema>;

export const taskLabelIdSchema = z.string().trim().min(1).max(128);

const labelInput = z.object({
  name: z.string().trim().min(1).max(80),
  icon: z.string().trim().min(1).max(64).nullable().optional(),
});

export const newTaskLabelSchema = labelInput.extend({ id: taskLabelIdSchema.optional() });
export type NewTaskLabel = z.output<typeof newTaskLabelSchema>;

/**
 * A null icon counts as given: { icon: null } passes, {} fails.
 */
export const taskLabelPatchSchema = labelInput
  .partial()
  .refine(({ name, icon }) => name !== undefined || icon !== undefined, 'Provide name, icon, or both.');
export type TaskLabelPatch = z.output<typeof taskLabelPatchSchema>;
