import { resolve } from 'node:path';

export function normalizePath(path: string): string {
  return path.replaceAll('\\', '/');
}

/** Absolute, with forward slashes, and in lower case on Windows. */
export function normalizePathForComparison(path: string): string {
  const normalized = normalizePath(resolve(path));
  return process.platform === 'win32' ? normalized.toLowerCase() : normalized;
}

function asFolderPrefix(dirPath: string): string {
  const dir = normalizePathForComparison(dirPath);
  return dir.endsWith('/') ? dir : `${dir}/`;
}

/** Whether the path is the folder or lies inside it. Symbolic links are not followed. */
export function pathStartsWith(filePath: string, dirPath: string): boolean {
  return asFolderPrefix(filePath).startsWith(asFolderPrefix(dirPath));
}

/** The part of the path below the folder, in comparison form; the path unchanged when it is not below it. */
export function stripPathPrefix(filePath: string, prefix: string): string {
  const file = normalizePathForComparison(filePath);
  const folder = asFolderPrefix(prefix);
  return file !== folder && file.startsWith(folder) ? file.slice(folder.length) : filePath;
}
