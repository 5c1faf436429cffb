import { z } from 'zod';

export const workspaceParams = z.object({ workspaceId: z.string().min(1) });

/** The slug can only name a folder directly inside a skills folder. */
export const skillParams = workspaceParams.extend({
  skillSlug: z
    .string()
    .trim()
    .max(120)
    .regex(/^[a-z0-9][a-z0-9-]*$/, 'Skill slug must be lowercase letters, digits, and hyphens'),
});
