import type { SessionToolFamily } from '../tool-family';
import { createConnectSourceTool, createDiscoverIntegrationsTool } from './integration-tools';
import { createTeamMemoryTools } from './team-memory-tools';

/** What only the host knows: the catalog of apps and the team's memories. */
export const hostTools: SessionToolFamily = {
  createTools: (scope) => [
    createDiscoverIntegrationsTool(scope.sessionId),
    ...createTeamMemoryTools(scope.sessionId),
    createConnectSourceTool(scope),
  ],
};
