const CHAT_FOLDER = /[\\/]workspaces[\\/].+[\\/]sessions[\\/]/;

/** A client's folder often holds years, months and kinds, as in "Berg Ltd/2026/11 November/Bank". */
const MAX_FOLDERS = 4;

/**
 * The folders nearest to a file, such as "Berg Ltd/2026-11", which tell it from others of its name. Wherever a file is
 * named, they stand behind the name and find it, and whoever points at it reads the whole path. Empty for one in a chat's
 * folder, whose name says nothing.
 */
export function folderLabel(path: string, homeDir: string | null): string {
  const separator = /^(?:[a-z]:|\\\\)/i.test(path) ? '\\' : '/';
  const isAbsolute = separator === '\\' || path.startsWith('/');
  if (!isAbsolute || CHAT_FOLDER.test(path)) return '';
  const isInHome = homeDir && path.startsWith(homeDir + separator);
  const folders = (isInHome ? path.slice(homeDir.length) : path).split(/[\\/]/).slice(0, -1).filter(Boolean);
  return folders.slice(-MAX_FOLDERS).join(separator);
}
