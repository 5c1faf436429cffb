import { globSync } from 'tinyglobby';
import { debug } from '../logging/debug';

const CONTEXT_FILE_GLOBS = ['**/{claude,claude.local}.md', '**/.claude/rules/**/*.md'];
const EXCLUDED_DIRECTORIES = [
  'node_modules',
  '.git',
  'dist',
  'build',
  '.next',
  'coverage',
  'vendor',
  '.cache',
  '.turbo',
  'out',
  '.output',
];
const MAX_CONTEXT_FILES = 30;

const depth = (path: string) => path.split('/').length;

/** Relative paths, the shallowest first. */
function findAllProjectContextFiles(folder: string): string[] {
  try {
    const found = globSync(CONTEXT_FILE_GLOBS, {
      cwd: folder,
      caseSensitiveMatch: false,
      // A link can lead to the rest of the disk.
      followSymbolicLinks: false,
      ignore: EXCLUDED_DIRECTORIES.map((name) => `**/${name}/**`),
    });
    const listed = found
      .sort((a, b) => depth(a) - depth(b) || a.localeCompare(b))
      .slice(0, MAX_CONTEXT_FILES);
    debug(`[prompts] Found ${found.length} project context files, returning ${listed.length}`);
    return listed;
  } catch (error) {
    debug('[prompts] Could not search for project context files:', error);
    return [];
  }
}

/** Names the folder's instruction files; the agent reads those it needs. */
export function getProjectContextFilesPrompt(workingDirectory?: string): string {
  const files = workingDirectory ? findAllProjectContextFiles(workingDirectory) : [];
  if (files.length === 0) return '';
  const lines = files.map((path) => (depth(path) === 1 ? `- ${path} (root)` : `- ${path}`));
  return [
    '',
    `<project_context_files working_directory="${workingDirectory}">`,
    ...lines,
    '</project_context_files>',
  ].join('\n');
}
