/*
 * Turns a skill folder into the map of paths and bytes that packWorkflowToken takes, and supplies
 * a picture to carry it. The folder is read fully into memory, and preparing it rewrites just the
 * skill file's front matter, in a new map.
 */
import { randomInt } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '@ostral/core/json/is-record';
import {
  type FrontMatterDocument,
  parseFrontMatterLeniently,
  stringifyFrontMatter,
} from '../front-matter/front-matter';
import { getBundledAssetsDir } from '../paths/bundled-assets';
import type { WorkflowFiles } from './workflow-token';

function* walkFiles(folder: string, prefix = ''): Generator<[string, Buffer]> {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    // The prefix is joined with "/" on every platform, so a file x in the folder bin is always
    // "bin/x". For a link both checks are false.
    if (entry.isDirectory()) yield* walkFiles(path, `${prefix}${entry.name}/`);
    else if (entry.isFile()) yield [prefix + entry.name, readFileSync(path)];
  }
}

/** Every regular file of a skill folder. Links are skipped, so nothing from elsewhere gets shared. */
export function readWorkflowFiles(folder: string): WorkflowFiles {
  return new Map(walkFiles(folder));
}

/** The top-level skill file, in any letter case. */
export function findSkillFileEntry(files: WorkflowFiles): [string, Buffer] | undefined {
  // The whole path is compared, so "docs/skill.md" does not count.
  return [...files].find(([path]) => path.toLowerCase() === 'skill.md');
}

/** Marks the skill as a workflow that the recipient's library will show. */
export function prepareSkillForExport(files: WorkflowFiles): WorkflowFiles {
  const entry = findSkillFileEntry(files);
  if (!entry) return files;
  const [skillPath, bytes] = entry;

  let document: FrontMatterDocument;
  try {
    document = parseFrontMatterLeniently(bytes.toString('utf8'));
  } catch {
    // A skill file that cannot be parsed, or whose front matter is not a record, goes out as it
    // is, without the workflow category.
    return files;
  }
  if (!isRecord(document.data)) return files;

  const data: Record<string, unknown> = { ...document.data, category: 'workflow' };
  // Just an explicit false is dropped, as it would hide the workflow; other values stay.
  for (const key of ['user-invocable', 'userInvocable']) if (data[key] === false) delete data[key];
  const prepared = new Map(files);
  // The old spelling has to go first, or the map could hold both "skill.md" and "SKILL.md".
  // Unpacking looks for the exact name "SKILL.md".
  prepared.delete(skillPath);
  return prepared.set('SKILL.md', Buffer.from(stringifyFrontMatter(data, document.body)));
}

/** One of the bundled token pictures, at random. */
export function pickTokenPicture(): Buffer {
  const folder = getBundledAssetsDir('workflow-tokens');
  if (!folder) throw new Error('Workflow token base images directory not found in bundled assets');
  const pictures = readdirSync(folder).filter((name) => name.toLowerCase().endsWith('.png'));
  // The upper bound of randomInt is exclusive, so three pictures give 0 to 2. It throws for a
  // bound of 0, hence the length check before it.
  const picture = pictures.length > 0 && pictures[randomInt(pictures.length)];
  if (!picture) throw new Error(`No workflow token base images found in ${folder}`);
  return readFileSync(join(folder, picture));
}
