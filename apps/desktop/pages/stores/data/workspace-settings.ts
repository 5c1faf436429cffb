/*
 * Caches each workspace's settings by id in the account scope, so they outlast a switch of
 * workspace and are refetched when `workspaces` is invalidated.
 */
import { resource } from '../../bridge-client/requests';
import { createKeyedCache } from './keyed-cache';

export const workspaceSettingsCache = createKeyedCache({
  scope: 'account',
  invalidatedBy: 'workspaces',
  load: (workspaceId: string) => resource('workspaces', 'get', { workspaceId }),
});

export function useWorkspaceSettingsData(workspaceId: string | null | undefined) {
  return workspaceSettingsCache.useEntry(workspaceId ? [workspaceId] : null);
}
