import type { SessionToolFamily } from '../tool-family';
import { createConnectSourceTool, createDiscoverIntegrationsTool } from './integration-tools';
import { createTeamMemoryTools } from './team-memory-tools';

/** What only the host knows: the catalog of apps and the team's memories. */
export const hostTools: readonly SessionToolFamily[] = [
  { gate: 'apps', createTools: ({ sessionId }) => [createDiscoverIntegrationsTool(sessionId)] },
  { createTools: ({ sessionId }) => createTeamMemoryTools(sessionId) },
  { gate: 'apps', createTools: (scope) => [createConnectSourceTool(scope)] },
];
