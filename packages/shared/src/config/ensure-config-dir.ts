import { chmodSync, copyFileSync, existsSync, mkdirSync, readdirSync } from 'node:fs';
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

/** The folder holds the user's chats and memories, which no other user of the machine may read. */
function ensurePrivateFolder(path: string): void {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  try {
    // Also where the user made the folder first, to put settings or a backup in it.
    chmodSync(path, 0o700);
  } catch (error) {
    debug('[config] Could not close the folder to other users:', error);
  }
}

/** Creates the configuration folder with its standard contents. Runs before every write into it. */
export function ensureConfigDir(): void {
  ensurePrivateFolder(getConfigDir());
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
