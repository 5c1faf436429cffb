import type { Family } from '../family';
import { needsHostedService } from '../http/api-error';

/** Agent work that runs on the hosted service's own machines. Here it is refused in words. */
export const hostedAgentFamily: Family = {
  name: 'hosted-agent',
  routes(app) {
    app.all('/api/v1/thin-cloud/*', () => {
      throw needsHostedService('A cloud session');
    });
    app.post('/api/v1/workspaces/:workspaceId/ostral-code-tools/execute', () => {
      throw needsHostedService('Running connector code');
    });
  },
};
