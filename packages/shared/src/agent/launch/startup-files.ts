import { globSync, readdirSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Options } from '@anthropic-ai/claude-agent-sdk';
import { getMemoryDir } from '../../config/config-dir';
import { getOstralSdkConfigDir } from './sdk-config';

const IN_PROJECT = ['CLAUDE.md', 'CLAUDE.local.md', '.mcp.json'];
const IN_SETTINGS = ['CLAUDE.md', 'settings.json', 'settings.local.json', 'rules', 'agents', 'commands'];
const IN_PLUGIN = ['.mcp.json', 'agents', 'commands', join('hooks', 'hooks.json')];

const within = (folder: string, names: string[]) => names.map((name) => join(folder, name));

function withAncestors(folder: string): string[] {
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

/** Changes with the files that an engine reads only as it starts: the memory, instructions, settings and agents. */
export function stampStartupFiles({ cwd, plugins = [] }: Options): string {
  const projects = cwd ? withAncestors(cwd) : [];
  const settings = [getOstralSdkConfigDir(), ...projects.map((folder) => join(folder, '.claude'))];
  return [
    ...within(getMemoryDir(), globSync('*.md', { cwd: getMemoryDir() })),
    ...projects.flatMap((folder) => within(folder, IN_PROJECT)),
    ...settings.flatMap((folder) => within(folder, IN_SETTINGS)),
    ...plugins.flatMap(({ path }) => within(path, IN_PLUGIN)),
  ]
    .flatMap(stamp)
    .join('\n');
}
