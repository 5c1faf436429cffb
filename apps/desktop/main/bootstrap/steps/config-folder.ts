import { getConfigFilePath } from '@ostral/shared/config/config-dir';
import { loadStoredConfig, saveConfig } from '@ostral/shared/config/config-file';
import { persistDeviceId } from '@ostral/shared/config/device-id';
import { ensureConfigDir, ensureToolIcons, setAgentFileSteps } from '@ostral/shared/config/ensure-config-dir';
import { ensurePresetThemes } from '@ostral/shared/config/theme-files';
import { initializeChangelog } from '@ostral/shared/docs/changelog';
import { initializeDocs } from '@ostral/shared/docs/docs';
import { setAside } from '@ostral/shared/files/set-aside';
import { createBuiltInConnection } from '@ostral/shared/llm/built-in-connections';
import { ensurePromptTemplates } from '@ostral/shared/prompts/prompt-templates';
import { renderConnectorSkills } from '@ostral/shared/skills/connector-skills';
import type { BackendConfig } from '../../backend/backend-config';
import { completeMemoryIndex } from '../../memory/memory-files';

/**
 * Refreshes the shipped content and makes sure of a configuration, without which a sign-in could adopt no
 * workspace. Answers where a configuration file that did not load is now kept.
 */
export function prepareConfigFolder({ proxyUrl }: BackendConfig): { unreadableConfig?: string } {
  setAgentFileSteps({ initializeDocs, ensurePromptTemplates });
  ensureConfigDir();
  completeMemoryIndex();
  initializeDocs();
  initializeChangelog();
  renderConnectorSkills();
  ensureToolIcons();
  ensurePresetThemes();
  if (loadStoredConfig()) return {};

  const unreadableConfig = setAside(getConfigFilePath()) ?? undefined;
  saveConfig({
    workspaces: [],
    defaultWorkspaceId: null,
    activeSessionId: null,
    onboardingStep: 'welcome',
    llmConnections: ['managed-claude', 'minimax'].map((slug) => createBuiltInConnection(slug, { proxyUrl })),
    defaultLlmConnection: 'managed-claude',
  });
  persistDeviceId();
  return { unreadableConfig };
}
