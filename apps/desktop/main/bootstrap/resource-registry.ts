/*
 * Builds the table of resource handlers, keyed by resource name. What a handler needs comes out of
 * the shared services object: the whole object, a single service, a few callbacks, or a copy
 * widened with a value from `backend` or `host`. Some handlers are wrapped in requireReadiness
 * with the name 'sessionRuntime', which ties them to the readiness that core.ts creates. Apart
 * from the small entry for workspace news, this is wiring, and the behaviour sits in the
 * factories.
 */
import { getStoredVapiApiKey } from '@ostral/shared/phone/vapi-api-key';
import { createActionCardsResource } from '../action-cards/bridge/action-cards-resource';
import { createAwaitedRepliesResource } from '../action-cards/bridge/awaited-replies-resource';
import { createAuthResource } from '../auth/auth-resource';
import { createAutomationsHandler } from '../automations/automations-resource';
import { createChangelogHandler } from '../config/changelog-resource';
import { createConfigHandler } from '../config/config-resource';
import { createHeartbeatSettingsResource } from '../heartbeat/heartbeat-settings-resource';
import { createIntegrationsHandler } from '../integrations/integrations-resource';
import { answer } from '../ipc/answer';
import { type ResourceRegistry, requireReadiness } from '../ipc/routes';
import { createLabelsHandler } from '../labels/labels-resource';
import { createLlmConnectionsHandler } from '../llm/llm-connections-resource';
import { createLocalMcpConfigHandler } from '../local-mcp/config-resource';
import { createMobileCompanionResource } from '../profile/mobile-companion-resource';
import { createProfileResource } from '../profile/profile-resource';
import { createSessionsHandler } from '../sessions/rpc/sessions-resource';
import { createSkillsHandler } from '../skills/skills-resource';
import { createTaskResources } from '../tasks/resources/task-resources';
import { createThemeHandler } from '../theme/theme-resource';
import { createViewsHandler } from '../views/views-resource';
import { createWorkspacesResource } from '../workspace/workspaces-resource';
import type { Services } from './services';

/**
 * The name has to be one that StartupReadiness is given in core.ts, where the list holds just this
 * one. `as const` keeps the literal type instead of widening it to string[].
 */
const SESSION_RUNTIME = ['sessionRuntime'] as const;

/**
 * Narrows the services down to the few callbacks that the config handler takes. The arrow
 * functions keep `notifications` and `powerManager` as receivers, while zoom.apply is handed over
 * bare and so must not rely on `this`.
 */
function createConfigResource({ notifications, powerManager, zoom, broadcastInvalidation }: Services) {
  return createConfigHandler({
    showNotification: (title, body) => notifications.showNotification(title, body),
    setKeepAwake: (enabled) => powerManager.setKeepAwakeSetting(enabled),
    applyZoom: zoom.apply,
    // Reduces the stored key to a yes or no, so the key itself does not reach the config handler
    // through here: undefined gives false, a found key gives true.
    hasStoredVapiApiKey: async () => (await getStoredVapiApiKey()) !== undefined,
    broadcastInvalidation,
  });
}

/**
 * The lists passed to requireReadiness name single methods, such as 'update' for config and 'run'
 * for automations; sessions are wrapped without a list. The task resources are spread in last, so
 * a name they share with an entry above would replace it.
 */
export function createResourceRegistry(services: Services): ResourceRegistry {
  const { host, backend } = services;
  return {
    actionCards: createActionCardsResource(services),
    awaitedReplies: createAwaitedRepliesResource(services),
    auth: createAuthResource(services),
    automations: requireReadiness(createAutomationsHandler(services.automationService), SESSION_RUNTIME, [
      'run',
    ]),
    changelog: createChangelogHandler(),
    config: requireReadiness(createConfigResource(services), SESSION_RUNTIME, ['update']),
    skills: createSkillsHandler(services),
    heartbeatSettings: requireReadiness(createHeartbeatSettingsResource(services), SESSION_RUNTIME, [
      'update',
      'run',
    ]),
    integrations: createIntegrationsHandler(services),
    labels: createLabelsHandler(services),
    llmConnections: requireReadiness(
      createLlmConnectionsHandler({ ...services, proxyUrl: backend.proxyUrl }),
      SESSION_RUNTIME,
      ['update'],
    ),
    localMcpConfig: createLocalMcpConfigHandler(services.localMcp),
    profile: createProfileResource(services),
    mobileCompanion: createMobileCompanionResource(services),
    theme: createThemeHandler({ ...services, appearance: host.appearance }),
    views: createViewsHandler(services),
    sessions: requireReadiness(
      createSessionsHandler({
        ...services,
        showItemInFolder: (path) => services.host.shell.showItemInFolder(path),
      }),
      SESSION_RUNTIME,
    ),
    workspaces: createWorkspacesResource(services),
    workspaceNews: {
      // The read is passed as a callback, so a throw or rejection happens inside answer, which
      // holds the message and the 'retry' hint for it.
      list: () =>
        answer('Failed to load the news of the workspaces', 'retry', () => services.workspaceNews.list()),
    },
    ...createTaskResources(services),
  };
}
