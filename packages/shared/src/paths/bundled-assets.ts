import { existsSync } from 'node:fs';
import { join } from 'node:path';

const DESKTOP_APP_DIR = 'apps/desktop';

let assetsRoot: string | undefined;

/** Names the folder that holds `resources`. Set once at start-up, before anything reads a resource. */
export function setBundledAssetsRoot(dir: string): void {
  assetsRoot = dir;
}

function resourceRootsUnder(dir: string): string[] {
  return [join(dir, 'resources'), join(dir, 'dist', 'resources')];
}

function resourceRoots(): string[] {
  return [...(assetsRoot ? [join(assetsRoot, 'resources')] : []), ...resourceRootsUnder(process.cwd())];
}

/** Where a resource folder may lie: under the assets root first, then where a development run has it. */
export function getBundledAssetDirCandidates(subfolder: string): string[] {
  const roots = [...resourceRoots(), ...resourceRootsUnder(join(process.cwd(), DESKTOP_APP_DIR))];
  return roots.map((root) => join(root, subfolder));
}

export function getBundledAssetsDirs(subfolder: string): string[] {
  return getBundledAssetDirCandidates(subfolder).filter((dir) => existsSync(dir));
}

export function getBundledAssetsDir(subfolder: string): string | undefined {
  return getBundledAssetDirCandidates(subfolder).find((dir) => existsSync(dir));
}
