/*
 * Two workspace-scoped caches feed the source page, one with an integration's detail record and
 * one with the tools of its connector.
 */
import { resource, rpc } from '../../bridge-client/requests';
import { createKeyedCache } from '../../stores/data/keyed-cache';

export const integrationDetails = createKeyedCache({
  scope: 'workspace',
  invalidatedBy: 'integrations',
  load: (workspaceId: string, id: string) => resource('integrations', 'get', { workspaceId, id }),
});

export const connectorTools = createKeyedCache({
  scope: 'workspace',
  async load(workspaceId: string, sourceSlug: string) {
    const result = await rpc('connectors.getTools', { workspaceId, sourceSlug });
    // A refusal arrives as a plain result, so it is thrown to surface as the entry's error, which
    // the tools table shows.
    if (!result.success) throw new Error(result.error || 'Failed to load tools');
    return result.tools;
  },
});
