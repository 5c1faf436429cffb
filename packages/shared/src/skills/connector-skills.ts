import { cpSync } from 'node:fs';
import { join } from 'node:path';
import { getConfigDir } from '../config/config-dir';
import { debug } from '../logging/debug';
import { getBundledAssetsDir } from '../paths/bundled-assets';
import { applyCodeModePreamble } from './code-mode-preamble';

/** The folder's name, which is also the plugin name before the guides' slugs. */
export const CONNECTOR_SKILLS_PLUGIN_NAME = 'connector-skills';

/** The code-mode flag of each folder's last complete render. */
const renderedCodeMode = new Map<string, boolean>();

export function getConnectorSkillsDir(): string {
  return join(getConfigDir(), CONNECTOR_SKILLS_PLUGIN_NAME);
}

/** Copies the guides to connected apps to where the agent engine loads them. Cheap when nothing changed. */
export function renderConnectorSkills({
  codeModeEnabled = false,
  targetDir,
}: {
  codeModeEnabled?: boolean;
  targetDir?: string;
} = {}): void {
  const target = targetDir ?? getConnectorSkillsDir();
  if (renderedCodeMode.get(target) === codeModeEnabled) return;

  const bundledDir = getBundledAssetsDir(CONNECTOR_SKILLS_PLUGIN_NAME);
  if (!bundledDir) {
    if (targetDir) {
      throw new Error(
        `[connector-skills] bundled assets not found; cannot render into ${targetDir}. Call setBundledAssetsRoot(...) before rendering into an explicit targetDir.`,
      );
    }
    debug('[connector-skills] No bundled connector skills found');
    return;
  }
  // A copy that fails half-way leaves neither form.
  renderedCodeMode.delete(target);
  cpSync(bundledDir, target, { recursive: true });
  if (codeModeEnabled) applyCodeModePreamble(join(target, 'skills'));
  renderedCodeMode.set(target, codeModeEnabled);
  debug(`[connector-skills] Rendered bundled connector skills (codeMode=${codeModeEnabled})`);
}
