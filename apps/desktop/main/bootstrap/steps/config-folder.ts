import { getConfigFilePath } from '@ostral/shared/config/config-dir';
import { loadStoredConfig, saveConfig } from '@ostral/shared/config/config-file';
import { persistDeviceId } from '@ostral/shared/config/device-id';
import { ensureConfigDir, ensureToolIcons, setAgentFileSteps } from '@ostral/shared/config/ensure-config-dir';
import { addLlmConnection } from '@ostral/shared/config/llm-connections';
import { ensurePresetThemes } from '@ostral/shared/config/theme-files';
import { syncWorkspaces } from '@ostral/shared/config/workspace-sync';
import { initializeChangelog } from '@ostral/shared/docs/changelog';
import { initializeDocs } from '@ostral/shared/docs/docs';
import { setAside } from '@ostral/shared/files/set-aside';
import { createBuiltInConnection } from '@ostral/shared/llm/built-in-connections';
import { ensurePromptTemplates } from '@ostral/shared/prompts/prompt-templates';
import { renderConnectorSkills } from '@ostral/shared/skills/connector-skills';
import { discoverWorkspacesInDefaultLocation } from '@ostral/shared/workspaces/workspace-folders';
import type { BackendConfig } from '../../backend/backend-config';

/** The connections that come with a sign-in. The settings can neither delete nor add them. */
const MANAGED_CONNECTIONS = ['managed-claude', 'minimax'];

/**
 * Refreshes the shipped content and makes sure of a configuration, without which a sign-in could adopt no
 * workspace. Answers where a configuration file that did not load is now kept.
 */
export function prepareConfigFolder({ proxyUrl }: BackendConfig): { unreadableConfig?: string } {
  setAgentFileSteps({ initializeDocs, ensurePromptTemplates });
  ensureConfigDir();
  initializeDocs();
  initializeChangelog();
  renderConnectorSkills();
  ensureToolIcons();
  ensurePresetThemes();
  if (loadStoredConfig()) {
    // One is missing only where a hand edit has made it unusable. Those that are there stay as they are.
    for (const slug of MANAGED_CONNECTIONS) addLlmConnection(createBuiltInConnection(slug, { proxyUrl }));
    return {};
  }

  const unreadableConfig = setAside(getConfigFilePath()) ?? undefined;
  const hasWorkspaces = discoverWorkspacesInDefaultLocation().length > 0;
  saveConfig({
    workspaces: [],
    defaultWorkspaceId: null,
    activeSessionId: null,
    // Somebody who lost the settings, or restored the workspaces alone, is no new user, and wants their chats.
    onboardingStep: unreadableConfig || hasWorkspaces ? 'done' : 'welcome',
    llmConnections: MANAGED_CONNECTIONS.map((slug) => createBuiltInConnection(slug, { proxyUrl })),
    defaultLlmConnection: 'managed-claude',
  });
  syncWorkspaces();
  persistDeviceId();
  return { unreadableConfig };
}
