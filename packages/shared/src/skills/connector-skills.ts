import { cpSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { getConfigDir } from '../config/config-dir';
import { debug } from '../logging/debug';
import { getBundledAssetsDir } from '../paths/bundled-assets';
import { listSubfolders } from '../workspaces/subfolders';
import { applyCodeModePreamble } from './code-mode-preamble';

/** The folder's name, which is also the plugin name before the guides' slugs. */
export const CONNECTOR_SKILLS_PLUGIN_NAME = 'connector-skills';

/** Those that serve no app. */
const GENERAL_GUIDES = ['bash-utilities', 'chrome-browser-guidance'];

const knownApps = new Set<string>();
/** What each folder's last complete render depended on. */
const renderedFor = new Map<string, string>();

/** A guide comes with its app, and stays for this run: all workspaces share the guides. */
export function offerGuides(apps: readonly string[]): void {
  for (const app of apps) knownApps.add(app);
}

const isOffered = (guide: string) =>
  GENERAL_GUIDES.includes(guide) || knownApps.has(guide.replace(/-guidance$/, ''));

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
  const dependsOn = `${codeModeEnabled} ${knownApps.size}`;
  if (renderedFor.get(target) === dependsOn) return;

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
  renderedFor.delete(target);
  cpSync(bundledDir, target, { recursive: true });
  const skillsDir = join(target, 'skills');
  for (const guide of listSubfolders(skillsDir))
    if (!isOffered(guide)) rmSync(join(skillsDir, guide), { recursive: true });
  if (codeModeEnabled) applyCodeModePreamble(skillsDir);
  renderedFor.set(target, dependsOn);
  debug(`[connector-skills] Rendered bundled connector skills (codeMode=${codeModeEnabled})`);
}
