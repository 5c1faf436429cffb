import { z } from 'zod';

export const taskProjectSchema = z.object({
  id: z.string(),
  workspaceId: z.string(),
  /** Unique in the workspace, ignoring case and counting archived projects. */
  name: z.string(),
  icon: z.string().nullable(),
  /** An archived project keeps its tasks but takes no new ones. */
  archived: z.boolean(),
  taskCount: z.number(),
});
export type TaskProject = z.output<typeof taskProjectSchema>;

export const projectFields = {
  name: z.string().trim().min(1).max(80),
  icon: z.string().trim().min(1).max(16).nullable(),
};

export const newProjectSchema = z.object({ name: projectFields.name, icon: projectFields.icon.optional() });
export type NewProject = z.output<typeof newProjectSchema>;

/** A new task goes here unless its project was chosen. Not "Tasks", which is the section of those without a project. */
export const DEFAULT_PROJECT: NewProject = { name: 'My tasks', icon: '✅' };

export const projectPatchSchema = z.object({ ...projectFields, archived: z.boolean() }).partial();
export type ProjectPatch = z.output<typeof projectPatchSchema>;

export const projectCommandSchema = z.discriminatedUnion('type', [
  z.object({ type: z.literal('rename'), name: projectFields.name }),
  z.object({ type: z.literal('setIcon'), icon: projectFields.icon }),
  z.object({ type: z.literal('archive') }),
  z.object({ type: z.literal('unarchive') }),
]);
export type ProjectCommand = z.output<typeof projectCommandSchema>;
