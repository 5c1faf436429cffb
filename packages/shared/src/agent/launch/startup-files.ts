import { existsSync, globSync, readdirSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Options, SdkPluginConfig } from '@anthropic-ai/claude-agent-sdk';
import { MEMORY_INDEX_FILE } from '@ostral/core/memory/memory-file';
import { getMemoryDir } from '../../config/config-dir';
import { formatPreferencesForPrompt } from '../../config/preferences-text';
import { listSubfolders } from '../../workspaces/subfolders';
import { getOstralSdkConfigDir } from './sdk-config';

const IN_PROJECT = ['CLAUDE.md', 'CLAUDE.local.md', '.mcp.json'];
const IN_SETTINGS = ['CLAUDE.md', 'settings.json', 'settings.local.json', 'rules', 'agents', 'commands'];
const INSTRUCTIONS = ['CLAUDE.md', 'CLAUDE.local.md', join('.claude', 'CLAUDE.md'), join('.claude', 'rules')];
const IN_PLUGIN = ['.mcp.json', 'agents', 'commands', join('hooks', 'hooks.json')];

const within = (folder: string, names: string[]) => names.map((name) => join(folder, name));

export function withAncestors(folder: string): string[] {
  const parent = dirname(folder);
  return parent === folder ? [folder] : [folder, ...withAncestors(parent)];
}

/** One line for each file at or below `path`. */
function stamp(path: string): string[] {
  try {
    const stats = statSync(path, { throwIfNoEntry: false });
    if (!stats) return [];
    if (!stats.isDirectory()) return [`${path} ${stats.size} ${stats.mtimeMs}`];
    return readdirSync(path).flatMap((name) => stamp(join(path, name)));
  } catch {
    // The engine cannot read it either.
    return [];
  }
}

/** Changes with the skills that an engine started with these plugins offers. */
export function stampSkills(plugins: SdkPluginConfig[]): string {
  return plugins
    .map(({ path }) => join(path, 'skills'))
    .flatMap((folder) => listSubfolders(folder).flatMap((slug) => stamp(join(folder, slug, 'SKILL.md'))))
    .join('\n');
}

const stampAll = (paths: string[]) => paths.flatMap(stamp).join('\n');

function projectsOf({ cwd, projectConfigRoot }: Options): string[] {
  const roots = [cwd, projectConfigRoot].flatMap((folder) => (folder ? withAncestors(folder) : []));
  return [...new Set(roots)];
}

/**
 * Changes with the instructions and the user's preferences, which an engine shows the model as it starts. The memory is left
 * out: agents add to it unasked, and each time all open chats would have to be read anew.
 */
export const stampInstructions = (options: Options): string =>
  stampAll(projectsOf(options).flatMap((folder) => within(folder, INSTRUCTIONS))) +
  formatPreferencesForPrompt();

/** Changes with the files that an engine reads only as it starts: the memory, instructions, settings and agents. */
function stampStartupFiles(options: Options, except?: string): string {
  const projects = projectsOf(options);
  const settings = [getOstralSdkConfigDir(), ...projects.map((folder) => join(folder, '.claude'))];
  const files = [
    ...within(getMemoryDir(), globSync('*.md', { cwd: getMemoryDir() })),
    ...projects.flatMap((folder) => within(folder, IN_PROJECT)),
    ...settings.flatMap((folder) => within(folder, IN_SETTINGS)),
    ...(options.plugins ?? []).flatMap(({ path }) => within(path, IN_PLUGIN)),
  ];
  return stampAll(files.filter((path) => path !== except));
}

/**
 * Call as an engine starts. The result tells whether one started later would read anything else. An engine that finds no
 * index of the memory writes one itself, before it is up.
 */
export function rememberStartupFiles(options: Options): (upSince: number | undefined) => boolean {
  const stamped = stampStartupFiles(options);
  const index = join(getMemoryDir(), MEMORY_INDEX_FILE);
  const hadIndex = existsSync(index);
  return (upSince = Number.POSITIVE_INFINITY) => {
    const isOwnIndex = !hadIndex && existsSync(index) && statSync(index).mtimeMs <= upSince;
    return stampStartupFiles(options, isOwnIndex ? index : undefined) !== stamped;
  };
}
