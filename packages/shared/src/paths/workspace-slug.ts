import { join } from 'node:path';
import { isRecord } from '@ostral/core/json/is-record';
import { readJsonFileSync } from '../files/read-json';

export function extractWorkspaceSlugFromPath(rootPath: string, fallbackId: string): string {
  return rootPath.split(/[/\\]/).findLast(Boolean) ?? fallbackId;
}

/** It stands in the command that the user sends, and the folder may be a stranger's. */
const PLUGIN_NAME = /^[\w.-]+$/;

export function readPluginName(workspaceRootPath: string): string | null {
  try {
    const manifest = readJsonFileSync(join(workspaceRootPath, '.claude-plugin', 'plugin.json'));
    const name = isRecord(manifest) ? manifest.name : null;
    return typeof name === 'string' && PLUGIN_NAME.test(name) ? name : null;
  } catch {
    return null;
  }
}

/** The name by which the agent engine qualifies a workspace's skills. */
export function extractWorkspaceSlug(rootPath: string, fallbackId: string): string {
  return readPluginName(rootPath) ?? extractWorkspaceSlugFromPath(rootPath, fallbackId);
}
