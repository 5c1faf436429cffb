import { dateTimeSchema } from '@ostral/core/tasks/task-input';
import { z } from 'zod';

const limit = z.coerce.number().int().min(1).max(200).default(50);

export const pageQuery = z.object({ limit, offset: z.coerce.number().int().min(0).default(0) });

export const workspacePageQuery = pageQuery.extend({ workspaceId: z.string().min(1) });

/** What has fallen due by the caller's clock. */
export const dueQuery = z.object({ now: dateTimeSchema.transform((time) => toStoredTime(time)), limit });

/** In UTC, so that stored times compare as text. */
export function toStoredTime(time: string): string {
  return new Date(time).toISOString();
}
