/*
 * Serves the failed scheduled dispatches of a workspace from a keyed cache that is invalidated by
 * scheduledDispatches.
 */
import type { ScheduledTaskDispatch } from '@ostral/core/tasks/scheduled-dispatch';
import { resource } from '../../bridge-client/requests';
import { createKeyedCache } from '../../stores/data/keyed-cache';

const failedFollowUps = createKeyedCache({
  scope: 'workspace',
  invalidatedBy: 'scheduledDispatches',
  load: (workspaceId: string) => resource('scheduledDispatches', 'list', { workspaceId, status: 'failed' }),
});

/**
 * Kept outside the hook: a fresh array per render would upset memos.
 */
const NONE: ScheduledTaskDispatch[] = [];

/** Newest first. */
export const useFailedFollowUps = (workspaceId: string) =>
  failedFollowUps.useEntry([workspaceId]).data ?? NONE;
