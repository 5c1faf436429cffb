import { existsSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { isAbsolute, join, normalize, resolve, sep } from 'node:path';

// biome-ignore lint/suspicious/noTemplateCurlyInString: the shell's spelling, as users write it in settings
const BRACED_HOME = '${HOME}';

/**
 * On Windows the agent's commands run in Git Bash, which says "/c/Users" for "C:\\Users", and "/tmp" for the user's temporary
 * folder. So does the agent. For its other tools, "/tmp" is a folder of the disk.
 */
export function fromGitBash(path: string): string {
  if (process.platform !== 'win32') return path;
  if (path.startsWith('/tmp/') && !existsSync(path)) return join(tmpdir(), path.slice('/tmp'.length));
  return path.replace(/^\/([a-z])(?:\/|$)/i, (_, drive: string) => `${drive.toUpperCase()}:\\`);
}

/** Makes a path absolute: `~` and `$HOME` become the home folder, the rest is resolved against `basePath`. */
export function expandPath(inputPath: string, basePath?: string): string {
  if (!inputPath) return inputPath;
  const home = homedir();
  if (inputPath === '~') return home;
  const expanded = (
    ['~/', `~${sep}`].includes(inputPath.slice(0, 2))
      ? join(home, inputPath.slice(2))
      : fromGitBash(inputPath)
  )
    .replaceAll(BRACED_HOME, () => home)
    .replace(/\$HOME(?=\/|$)/g, () => home);
  return isAbsolute(expanded) ? normalize(expanded) : resolve(basePath || process.cwd(), expanded);
}

/** The form in which paths are stored: `~/…` inside the home folder, so that settings survive a move. */
export function toPortablePath(absolutePath: string): string {
  if (!absolutePath) return absolutePath;
  const home = homedir();
  const normalized = normalize(absolutePath);
  if (normalized === home) return '~';
  const isInsideHome = normalized.startsWith(`${home}/`) || normalized.startsWith(`${home}\\`);
  return isInsideHome ? `~/${normalized.slice(home.length + 1)}` : normalized;
}
