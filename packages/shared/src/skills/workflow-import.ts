/*
 * Writes unpacked workflows to disk in two stages. All paths of all workflows are checked before
 * anything is written; then each workflow gets its own folder, and a failure removes the folders
 * made so far before the error is passed on.
 */
import { lstatSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { firstFreeSlug } from '@ostral/core/workspaces/workspace-slug';
import { getWorkspaceSkillsPath } from '../workspaces/workspace-paths';
import type { TokenWorkflow } from './workflow-token';

interface ImportedWorkflow {
  originalSlug: string;
  finalSlug: string;
}

/**
 * Both slashes separate segments on every platform. "/etc/x", "c:x" and "a/../b" are refused,
 * while "a..b/c" passes, since no segment is exactly "..".
 */
function isSafePath(path: string): boolean {
  const isEmptyOrRooted = /^(?:$|[/\\]|[a-z]:)/i.test(path);
  return !isEmptyOrRooted && !path.split(/[/\\]/).some((segment) => segment === '.' || segment === '..');
}

/** Writes a token's workflows into the workspace, each under a free slug: all of them, or none. */
export function installWorkflows(
  workspaceRoot: string,
  workflows: readonly TokenWorkflow[],
): ImportedWorkflow[] {
  const unsafePath = workflows.flatMap(({ files }) => [...files.keys()]).find((path) => !isSafePath(path));
  if (unsafePath !== undefined) throw new Error(`Refusing to write unsafe path '${unsafePath}' from token`);

  const skillsDir = getWorkspaceSkillsPath(workspaceRoot);
  // lstat does not follow links, so even a link with a missing target makes its slug taken.
  const isTaken = (slug: string) => lstatSync(join(skillsDir, slug), { throwIfNoEntry: false }) !== undefined;
  const imported: ImportedWorkflow[] = [];
  try {
    for (const { slug, files } of workflows) {
      const finalSlug = firstFreeSlug(slug, isTaken);
      // Noted before the first write, so that the cleanup also removes a folder that was only half
      // written. The slug was free until then, so nothing older is deleted.
      imported.push({ originalSlug: slug, finalSlug });
      for (const [relativePath, bytes] of files) {
        const path = join(skillsDir, finalSlug, relativePath);
        mkdirSync(dirname(path), { recursive: true });
        // Many disks take "skill.md" for "SKILL.md", and only the one of that exact name has been checked.
        writeFileSync(path, bytes, { flag: 'wx' });
      }
    }
    return imported;
  } catch (error) {
    for (const { finalSlug } of imported)
      rmSync(join(skillsDir, finalSlug), { recursive: true, force: true });
    throw error;
  }
}
