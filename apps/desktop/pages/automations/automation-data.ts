/*
 * Gives components their automations and the run history of each, loaded through `resource` and
 * cached.
 */
import { resource } from '../bridge-client/requests';
import { useResource } from '../stores/data/data-hooks';
import { createKeyedCache } from '../stores/data/keyed-cache';

/**
 * A refresh of 'automations', as after a save or a delete, invalidates these histories too.
 */
const runHistories = createKeyedCache({
  scope: 'workspace',
  invalidatedBy: 'automations',
  // The parameters follow the order of the key passed to `useEntry`.
  load: (workspaceId: string, automationId: string) =>
    resource('automations', 'listRuns', { workspaceId, automationId }),
});

export const useAutomations = () => useResource('automations');

export function useAutomationRuns(workspaceId: string, automationId: string) {
  return runHistories.useEntry([workspaceId, automationId]);
}
