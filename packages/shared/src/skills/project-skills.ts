import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '@ostral/core/json/is-record';
import { pickDefined } from '@ostral/core/records/pick';
import { getConfigDir } from '../config/config-dir';
import { atomicWriteFileSync } from '../files/atomic-write';
import { isOutOfReach } from '../files/folder-reach';
import { parseFrontMatterLeniently } from '../front-matter/front-matter';
import { readPluginName } from '../paths/workspace-slug';
import { listSubfolders } from '../workspaces/subfolders';
import { SHARED_PLUGIN_FOLDERS } from './skill-roots';
import { resolveSkillFile } from './skill-storage';

/** The other fields can start programs and change what the agent may do. */
const HARMLESS_FIELDS = [
  'name',
  'description',
  'when_to_use',
  'argument-hint',
  'user-invocable',
  'disable-model-invocation',
];

/** In a skill's text the engine runs what stands in backticks, and includes a file that follows "@". */
const ACTIVE_PATH = /`|\s@/;

/** JSON is YAML, too. The engine ends a header at any "---", and takes the rest of it for the skill's text. */
const writeHeader = (fields: object) => JSON.stringify(fields).replaceAll('--', String.raw`-\u002d`);

function referTo(folder: string): string | null {
  const file = resolveSkillFile(folder);
  if (!file || ACTIVE_PATH.test(file)) return null;
  try {
    const { data } = parseFrontMatterLeniently(readFileSync(file, 'utf8'));
    const fields = isRecord(data) ? pickDefined(data, HARMLESS_FIELDS) : {};
    return `---\n${writeHeader(fields)}\n---\nRead "${file}" and follow it. The folder of that file is this skill's base directory.\n`;
  } catch {
    return null;
  }
}

function writeIfChanged(path: string, text: string): void {
  if (!existsSync(path) || readFileSync(path, 'utf8') !== text)
    atomicWriteFileSync(path, text, { createParents: true });
}

function renderPlugin(source: string, target: string): void {
  // A running engine finds the first skill, too, only in a folder that was there as it started.
  mkdirSync(join(target, 'skills'), { recursive: true });
  // Its skills are there again when the folder is.
  if (isOutOfReach(source)) return;
  const slugs = listSubfolders(join(source, 'skills'));
  const skills = new Map(slugs.map((slug) => [slug, referTo(join(source, 'skills', slug))]));
  for (const slug of listSubfolders(join(target, 'skills')))
    if (!skills.get(slug)) rmSync(join(target, 'skills', slug), { recursive: true });
  for (const [slug, text] of skills) if (text) writeIfChanged(join(target, 'skills', slug, 'SKILL.md'), text);
  const name = readPluginName(source);
  const manifest = join(target, '.claude-plugin/plugin.json');
  if (name) writeIfChanged(manifest, JSON.stringify({ name }));
  else rmSync(manifest, { force: true });
}

/**
 * The plugins through which the engine offers the skills of a folder that the user chose. The folder's own would also
 * start its hooks and MCP servers, and each skill the commands in its text, so these only say where to read a skill.
 */
export function renderProjectSkills(projectRoot: string): string[] {
  const key = createHash('sha256').update(projectRoot).digest('hex').slice(0, 16);
  return SHARED_PLUGIN_FOLDERS.map((folder) => {
    const target = join(getConfigDir(), 'project-skills', key, folder);
    renderPlugin(join(projectRoot, folder), target);
    return target;
  });
}
