/**
 * Joins relative paths to a folder; a path counts as absolute if it starts with a slash, a
 * backslash, "~", a drive such as "C:" or "file:".
 */
const isAbsolute = (path: string) => /^([\\/~]|[a-z]:|file:)/i.test(path);

/**
 * With the folder "/work", "./a/b.md" becomes "/work/a/b.md". One leading "./" is dropped, while
 * "../" stays in the result. Without a folder the path comes back unchanged.
 */
export function resolvePath(folder: string | undefined, path: string): string {
  return folder && !isAbsolute(path) ? `${folder}/${path.replace(/^\.\//, '')}` : path;
}
