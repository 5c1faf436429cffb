/*
 * Merges the request handlers of the separate areas into one flat registry. The keys that a
 * factory returns land directly in the result, so request names have to be unique across areas:
 * with a repeated name the later spread wins without an error. Many factories take the services
 * object, some with a backend URL added, and a few take nothing. The bug-report and session
 * handlers are wrapped with the 'sessionRuntime' readiness as whole groups, without a list of
 * methods.
 */
import type { FloatingSpriteRpc } from '@ostral/contract/rpc/floating-sprite';
import { createActionCardRpcs } from '../action-cards/bridge/stage-attachment';
import { createAuthRpcs } from '../auth/auth-rpc';
import { createLegalRpcs } from '../auth/legal-rpc';
import { createBugReportRpcs } from '../bug-reports/bug-report-rpc';
import { createBrowserRpcs } from '../chrome/browser-rpc';
import { createConfigRpcs } from '../config/config-rpc';
import { createFloatingSpriteRpcs } from '../floating-sprite/requests/floating-sprite-rpc';
import { createHeartbeatRpcs } from '../heartbeat/heartbeat-rpc';
import { createConnectorRpcs } from '../integrations/connectors-rpc';
import { createIntegrationRpcs } from '../integrations/integrations-rpc';
import { broadcast } from '../ipc/broadcast';
import { type RpcRegistry, requireReadiness } from '../ipc/routes';
import { createLlmRpcs } from '../llm/llm-rpc';
import { createLocalMcpRpcs } from '../local-mcp/rpc/local-mcp-rpc';
import { createMemoryRpcs } from '../memory/memory-rpc';
import { createPlatformRpcs } from '../platform/platform-rpc';
import { createPopPhoneRpcs, loadNativeNowPlaying } from '../pop-phone/pop-phone-rpc';
import { createReferralRpcs } from '../referrals/referrals-rpc';
import { createSessionRpcs } from '../sessions/rpc/session-rpc';
import { createSkillsRpcs } from '../skills/skills-rpc';
import { createSyncToWebRpcs } from '../sync/sync-to-web-rpc';
import { createTeamMemoryRpcs } from '../sync/team-memory-rpc';
import { createTasksAgentSuggestRpcs } from '../tasks/suggest/agent-suggest-rpc';
import { createTestControlRpcs } from '../test-control/test-control-rpc';
import { createThemeRpcs } from '../theme/theme-rpc';
import { createWorkspaceRpcs } from '../workspace/workspace-rpc';
import type { Services } from './services';
import { createLocalMcpRpcDeps } from './services/local-mcp-settings';

/**
 * When `floatingSprite` is undefined, the `&&` yields undefined and spreading that adds no keys,
 * so the sprite's requests are absent from the result. The type argument carries the names of
 * those requests.
 */
export function createRpcRegistry(services: Services): RpcRegistry<keyof FloatingSpriteRpc> {
  // `floatingSprite` is a constant of its own so that the `&&` below can narrow its type. Passing
  // it again after `...services` replaces the possibly undefined member with the narrowed one.
  const { host, backend, floatingSprite } = services;
  return {
    ...createActionCardRpcs(services),
    ...createAuthRpcs(services),
    ...createHeartbeatRpcs(services),
    ...createLegalRpcs(services),
    ...createLlmRpcs({ ...services, proxyUrl: backend.proxyUrl }),
    ...createWorkspaceRpcs(),
    ...createThemeRpcs(),
    ...createTasksAgentSuggestRpcs(backend),
    ...createConfigRpcs(services),
    ...createPopPhoneRpcs(loadNativeNowPlaying(host.app.paths.resources)),
    ...(floatingSprite && createFloatingSpriteRpcs({ ...services, floatingSprite })),
    ...createMemoryRpcs(),
    ...createLocalMcpRpcs(createLocalMcpRpcDeps(services)),
    ...createBrowserRpcs(services),
    ...createConnectorRpcs({ ...services, backendUrl: backend.backendUrl }),
    ...createIntegrationRpcs(services),
    ...createTeamMemoryRpcs(services),
    ...createPlatformRpcs(services),
    ...createReferralRpcs(services),
    ...createSyncToWebRpcs(services),
    ...requireReadiness(createBugReportRpcs({ ...services, backendUrl: backend.backendUrl }), [
      'sessionRuntime',
    ]),
    ...requireReadiness(
      createSessionRpcs({
        ...services,
        // Fixes the channel here, so the session handlers supply just the session id.
        broadcastFilesChanged: (sessionId) => broadcast('SESSION_FILES_CHANGED', sessionId),
      }),
      ['sessionRuntime'],
    ),
    ...createSkillsRpcs({
      ...services,
      dialogs: host.dialogs,
      // Looked up at the moment of the call, since the focus moves between requests. With no
      // focused window the result is undefined, which the skills handlers have to accept.
      getFocusedWindowId: () => host.windows.getFocused()?.id,
    }),
    ...createTestControlRpcs(services),
  };
}
