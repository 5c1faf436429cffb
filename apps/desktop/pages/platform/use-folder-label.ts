import { useHomeDir } from '../stores/data/data-hooks';

/**
 * The folders nearest to a file, such as "Berg Ltd/2026-11", which tell it from others of its name. Empty for one in the
 * chat's own folder, whose name says nothing.
 */
export function useFolderLabel(path: string, sessionId?: string): string {
  const homeDir = useHomeDir();
  const separator = /^(?:[a-z]:|\\\\)/i.test(path) ? '\\' : '/';
  const isAbsolute = separator === '\\' || path.startsWith('/');
  const isInHome = homeDir && path.startsWith(homeDir + separator);
  const folders = (isInHome ? path.slice(homeDir.length) : path).split(/[\\/]/).slice(0, -1).filter(Boolean);
  if (!isAbsolute || (sessionId && folders.includes(sessionId))) return '';
  return folders.slice(-2).join(separator);
}
