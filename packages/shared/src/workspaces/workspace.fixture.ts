/*
 * Prepares the disk and the configuration for workspace tests. setUpWorkspace must run inside a
 * test, because it registers its clean-up with onTestFinished; writeFiles and skillText then add
 * content to the root it returns.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { freshHome } from '@ostral/testkit/fresh-home';
import { onTestFinished, vi } from 'vitest';
import { saveConfig } from '../config/config-file';
import { addWorkspace } from '../config/workspaces';
import { setBundledAssetsRoot } from '../paths/bundled-assets';

export function writeFiles(root: string, files: Record<string, string | Buffer>): void {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), content);
  }
}

/**
 * moreFields goes inside the front matter, so it must be whole lines of it.
 */
export const skillText = (name: string, moreFields = '') =>
  `---\nname: ${name}\ndescription: About ${name}\n${moreFields}\n---\nDo ${name}.\n`;

/** A fresh home whose configuration lists one workspace, "w1" named "Sales", and has no starter workflows. */
export function setUpWorkspace() {
  const home = freshHome();
  const configDir = join(home, '.ostral');
  // Set before saveConfig and addWorkspace, so that they write under the fresh home.
  vi.stubEnv('OSTRAL_CONFIG_DIR', configDir);
  onTestFinished(() => void vi.unstubAllEnvs());

  const resources = join(home, 'app', 'resources');
  mkdirSync(join(resources, 'starter-workflows'), { recursive: true });
  // The assets root is the folder above resources, here home/app. Its starter-workflows folder is
  // empty, so opening a workspace seeds no skills that a test would have to allow for.
  setBundledAssetsRoot(dirname(resources));

  const root = join(configDir, 'workspaces', 'sales');
  saveConfig({ workspaces: [], defaultWorkspaceId: null, activeSessionId: null });
  addWorkspace({ id: 'w1', name: 'Sales', rootPath: root });
  return { home, configDir, resources, root };
}
