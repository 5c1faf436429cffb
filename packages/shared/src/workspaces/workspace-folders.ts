import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { emptyConfig, LABEL_CONFIG_FILE } from '@ostral/core/labels/label-config';
import type { WorkspaceConfig, WorkspaceDefaults } from '@ostral/core/workspaces/workspace-config';
import { firstFreeSlug, generateSlug } from '@ostral/core/workspaces/workspace-slug';
import { saveLabelConfig } from '../config/labels';
import { ensurePluginManifest } from './plugin-manifest';
import { seedStarterContent } from './starter-content';
import { listSubfolders } from './subfolders';
import { isValidWorkspace, loadWorkspaceConfig, saveWorkspaceConfig } from './workspace-config';
import {
  getDefaultWorkspacesDir,
  getWorkspaceConnectorsPath,
  getWorkspaceSessionsPath,
  getWorkspaceSkillsPath,
} from './workspace-paths';

interface LoadedWorkspace {
  config: WorkspaceConfig;
  sourceSlugs: string[];
  sessionCount: number;
}

const listSourceSlugs = (root: string) => listSubfolders(getWorkspaceConnectorsPath(root));
const countSessions = (root: string) => listSubfolders(getWorkspaceSessionsPath(root)).length;

/** A path in `parent` that does not exist yet. Nothing is created. */
export function generateUniqueWorkspacePath(name: string, parent: string): string {
  return join(
    parent,
    firstFreeSlug(generateSlug(name), (slug) => existsSync(join(parent, slug))),
  );
}

/** Lays out a workspace folder. It also repairs one that lost its settings, so what is there stays. */
export function createWorkspaceAtPath(
  root: string,
  name: string,
  defaults: WorkspaceDefaults = {},
  id = `ws_${randomUUID().slice(0, 8)}`,
): WorkspaceConfig {
  const now = Date.now();
  const config = {
    id,
    name,
    slug: generateSlug(name),
    defaults,
    localMcpServers: { enabled: true },
    createdAt: now,
    updatedAt: now,
  };

  for (const folder of [getWorkspaceConnectorsPath, getWorkspaceSessionsPath, getWorkspaceSkillsPath]) {
    mkdirSync(folder(root), { recursive: true });
  }
  saveWorkspaceConfig(root, config);
  if (!existsSync(join(root, LABEL_CONFIG_FILE))) saveLabelConfig(root, emptyConfig());
  ensurePluginManifest(root, name);
  seedStarterContent(root);
  return config;
}

/** Opens a workspace and completes its folder. Null, with nothing changed, without readable settings. */
export function loadWorkspace(root: string): LoadedWorkspace | null {
  const config = loadWorkspaceConfig(root);
  if (!config) return null;
  // A file written by hand may have no name.
  ensurePluginManifest(root, config.name || basename(root));
  mkdirSync(getWorkspaceSkillsPath(root), { recursive: true });
  seedStarterContent(root);
  return { config, sourceSlugs: listSourceSlugs(root), sessionCount: countSessions(root) };
}

/** How much a folder holds, to choose between folders that claim one workspace. */
export function workspaceContentScore(root: string): number {
  return countSessions(root) + listSourceSlugs(root).length;
}

export function discoverWorkspacesInDefaultLocation(): string[] {
  const parent = getDefaultWorkspacesDir();
  return listSubfolders(parent)
    .map((name) => join(parent, name))
    .filter(isValidWorkspace);
}
