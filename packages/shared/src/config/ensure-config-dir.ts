import { copyFileSync, existsSync, mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { debug } from '../logging/debug';
import { getBundledAssetsDir } from '../paths/bundled-assets';
import { syncConfigDefaults } from './config-defaults';
import { getConfigDir, getToolIconsDir } from './config-dir';

/** The agent's share of the folder. Each step guards itself against running twice. */
interface AgentFileSteps {
  initializeDocs(): void;
  ensurePromptTemplates(): void;
}

let agentFileSteps: AgentFileSteps | undefined;

/** Supplied at start-up, because the agent's code stands on the configuration and cannot be imported here. */
export function setAgentFileSteps(steps: AgentFileSteps): void {
  agentFileSteps = steps;
}

/** Creates the configuration folder with its standard contents. Runs before every write into it. */
export function ensureConfigDir(): void {
  // It holds the user's chats, which no other user of the machine may read.
  mkdirSync(getConfigDir(), { recursive: true, mode: 0o700 });
  agentFileSteps?.initializeDocs();
  syncConfigDefaults();
  agentFileSteps?.ensurePromptTemplates();
  ensureToolIcons();
}

/** Copies the tool icons that are missing; an edited one is never replaced. */
export function ensureToolIcons(): void {
  const targetDir = getToolIconsDir();
  mkdirSync(targetDir, { recursive: true });
  const sourceDir = getBundledAssetsDir('tool-icons');
  if (!sourceDir) return;
  try {
    for (const name of readdirSync(sourceDir)) {
      if (!existsSync(join(targetDir, name))) copyFileSync(join(sourceDir, name), join(targetDir, name));
    }
  } catch (error) {
    debug('[config] Stopped copying tool icons:', error);
  }
}
