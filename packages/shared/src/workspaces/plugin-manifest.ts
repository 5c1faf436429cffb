import { existsSync, mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { isRecord } from '@ostral/core/json/is-record';
import { atomicWriteFileSync } from '../files/atomic-write';
import { readJsonFileSync } from '../files/read-json';

const LEGACY_NAME_PREFIX = 'quelm-workspace-';

/**
 * The engine loads a workspace folder as a plugin and prefixes its skills' commands with the manifest's
 * name. Transcripts record those commands, so the name does not follow a rename of the workspace.
 */
export function ensurePluginManifest(root: string, workspaceName: string): void {
  const path = join(root, '.claude-plugin', 'plugin.json');
  const name = `ostral-${workspaceName.toLowerCase().replace(/[^a-z0-9]+/g, '-')}`;
  const write = (manifest: object) => atomicWriteFileSync(path, JSON.stringify(manifest, null, 2));

  if (!existsSync(path)) {
    mkdirSync(dirname(path), { recursive: true });
    write({ name, version: '1.0.0' });
    return;
  }
  try {
    const manifest: unknown = readJsonFileSync(path);
    if (isRecord(manifest) && String(manifest.name).startsWith(LEGACY_NAME_PREFIX))
      write({ ...manifest, name });
  } catch {
    // A manifest that cannot be read is the user's to mend.
  }
}
