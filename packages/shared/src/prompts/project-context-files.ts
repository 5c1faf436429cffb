import { type Dirent, readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { onOneLine } from '@ostral/core/text/quoted-text';
import { isOutOfReach } from '../files/folder-reach';
import { isInGitRepository } from '../files/git-repository';
import { debug } from '../logging/debug';

const CONTEXT_FILE = /(^|\/)(claude(\.local)?|\.claude\/rules\/.+)\.md$/i;
/** Dot folders are skipped as well, all but ".claude". */
const EXCLUDED_DIRECTORIES = new Set(['node_modules', 'dist', 'build', 'coverage', 'vendor', 'out']);
const MAX_CONTEXT_FILES = 30;
/** The search holds up the main process, and the working folder may be a whole home folder. */
const MAX_SEARCHED_FOLDERS = 5000;

function listFolder(path: string): Dirent[] {
  try {
    return readdirSync(path, { withFileTypes: true });
  } catch (error) {
    debug('[prompts] Could not search for project context files:', error);
    return [];
  }
}

function isSearched(parent: string, name: string): boolean {
  if (parent.endsWith('.claude/')) return name === 'rules';
  return name === '.claude' || !(name.startsWith('.') || EXCLUDED_DIRECTORIES.has(name));
}

/** Elsewhere, what lies in a folder of the user's may have come from anybody. */
const isOfUser = (root: string, path: string) =>
  !path.includes('/') || path.startsWith('.claude/') || isInGitRepository(dirname(join(root, path)));

/** Relative paths, the shallowest first. The search goes level by level and ends once it has enough. */
function findAllProjectContextFiles(root: string): string[] {
  const found: string[] = [];
  let level = [''];
  let budget = MAX_SEARCHED_FOLDERS;
  while (level.length > 0 && found.length < MAX_CONTEXT_FILES) {
    const entries = level.flatMap((parent) =>
      listFolder(join(root, parent)).map((entry) => ({ parent, entry, path: parent + entry.name })),
    );
    const files = entries.filter(
      ({ entry, path }) => !entry.isDirectory() && CONTEXT_FILE.test(path) && isOfUser(root, path),
    );
    found.push(...files.map(({ path }) => path).sort((a, b) => a.localeCompare(b)));
    const folders = entries.filter(
      ({ parent, entry }) =>
        entry.isDirectory() && isSearched(parent.toLowerCase(), entry.name.toLowerCase()),
    );
    level = folders.slice(0, budget).map(({ path }) => `${path}/`);
    budget -= level.length;
  }
  debug(`[prompts] Found ${found.length} project context files, listing at most ${MAX_CONTEXT_FILES}`);
  return found.slice(0, MAX_CONTEXT_FILES);
}

/** Names the folder's instruction files. The engine shows the agent only those of the folder that the chat began in. */
export function getProjectContextFilesPrompt(workingDirectory?: string): string {
  const files =
    workingDirectory && !isOutOfReach(workingDirectory) ? findAllProjectContextFiles(workingDirectory) : [];
  if (files.length === 0) return '';
  const lines = files.map((path) => (path.includes('/') ? `- ${onOneLine(path)}` : `- ${path} (root)`));
  return [
    '',
    'These files hold instructions for work in this folder and its subfolders. Before you work in one, read those that are for it, unless you have been shown them.',
    `<project_context_files working_directory="${workingDirectory}">`,
    ...lines,
    '</project_context_files>',
  ].join('\n');
}
