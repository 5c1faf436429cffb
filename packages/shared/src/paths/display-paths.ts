import { relative } from 'node:path';

const ABSOLUTE_PATH = /(?<![\w./~-])\/(?:Users|home|var|tmp|opt|etc)[^\s:,\]})"'`]*/g;
const PATH_KEYS = new Set(['file_path', 'path', 'directory', 'folder', 'source', 'destination', 'target']);

export function formatSinglePathToRelative(absolutePath: string, cwd?: string): string {
  const base = cwd || process.cwd();
  if (!absolutePath.startsWith(base)) return absolutePath;
  const relativePath = relative(base, absolutePath);
  if (!relativePath) return absolutePath;
  return relativePath.startsWith('..') ? relativePath : `./${relativePath}`;
}

/** Shortens, for display, the paths in a text that lie under the working folder. */
export function formatPathsToRelative(text: string, cwd?: string): string {
  return text.replace(ABSOLUTE_PATH, (path) => formatSinglePathToRelative(path, cwd));
}

/** A shallow copy of a tool's input with its paths shortened for display. */
export function formatToolInputPaths(input: Record<string, unknown>, cwd?: string): Record<string, unknown> {
  const format = (key: string, value: string) =>
    PATH_KEYS.has(key) && value.startsWith('/')
      ? formatSinglePathToRelative(value, cwd)
      : formatPathsToRelative(value, cwd);
  return Object.fromEntries(
    Object.entries(input).map(([key, value]) => [
      key,
      typeof value === 'string' ? format(key, value) : value,
    ]),
  );
}
