import { join } from 'node:path';
import { isRecord } from '@ostral/core/json/is-record';
import { readJsonFileSync } from '../files/read-json';

export function extractWorkspaceSlugFromPath(rootPath: string, fallbackId: string): string {
  return rootPath.split(/[/\\]/).findLast(Boolean) ?? fallbackId;
}

export function readPluginName(workspaceRootPath: string): string | null {
  try {
    const manifest = readJsonFileSync(join(workspaceRootPath, '.claude-plugin', 'plugin.json'));
    return isRecord(manifest) && typeof manifest.name === 'string' && manifest.name ? manifest.name : null;
  } catch {
    return null;
  }
}

/** The name by which the agent engine qualifies a workspace's skills. */
export function extractWorkspaceSlug(rootPath: string, fallbackId: string): string {
  return readPluginName(rootPath) ?? extractWorkspaceSlugFromPath(rootPath, fallbackId);
}
