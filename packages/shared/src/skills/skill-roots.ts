import { homedir } from 'node:os';
import { join } from 'node:path';
import type { SkillSource } from '@ostral/core/skills/skill';
import { isOutOfReach } from '../files/folder-reach';
import { pathStartsWith } from '../paths/compare-paths';
import { expandPath } from '../paths/portable-path';
import { extractWorkspaceSlug, readPluginName } from '../paths/workspace-slug';
import { getWorkspaceSessionsPath, getWorkspaceSkillsPath } from '../workspaces/workspace-paths';

export const AGENTS_PLUGIN_NAME = '.agents';

/** The folders, in the home folder and in a project, that other agent tools share; the later one wins. */
export const SHARED_PLUGIN_FOLDERS = [AGENTS_PLUGIN_NAME, '.claude'] as const;

export interface SkillRoot {
  dir: string;
  source: SkillSource;
  /** What the agent engine puts before the slugs of this root's skills. */
  pluginName: string;
}

function sharedRoots(parent: string, source: SkillSource): SkillRoot[] {
  return SHARED_PLUGIN_FOLDERS.map((folder) => ({
    dir: join(parent, folder, 'skills'),
    source,
    pluginName: readPluginName(join(parent, folder)) ?? folder,
  }));
}

export function getWorkspaceSkillRoot(workspaceRoot: string): SkillRoot {
  const root = expandPath(workspaceRoot);
  return {
    dir: getWorkspaceSkillsPath(root),
    source: 'workspace',
    pluginName: extractWorkspaceSlug(root, 'workspace'),
  };
}

/** The folder that the user chose for a chat. A chat's own does not count: what strangers sent is unpacked there. */
export function findProjectRoot(workspaceRoot: string, workingDirectory?: string): string | undefined {
  if (!workingDirectory) return undefined;
  const folder = expandPath(workingDirectory);
  const isOfChat = pathStartsWith(folder, getWorkspaceSessionsPath(expandPath(workspaceRoot)));
  return isOfChat ? undefined : folder;
}

/** Every place that holds skills, from the lowest precedence to the highest. */
export function getSkillRoots(workspaceRoot: string, workingDirectory?: string): SkillRoot[] {
  const projectRoot = findProjectRoot(workspaceRoot, workingDirectory);
  return [
    ...sharedRoots(process.env.HOME || homedir(), 'global'),
    getWorkspaceSkillRoot(workspaceRoot),
    ...(projectRoot && !isOutOfReach(projectRoot) ? sharedRoots(projectRoot, 'project') : []),
  ];
}
