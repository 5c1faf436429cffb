/*
 * Binds folderLabel to the user's home folder, so that components need to pass only the path.
 */
import { folderLabel } from '@ostral/core/files/folder-label';
import { useHomeDir } from '../stores/data/data-hooks';

export function useFolderLabel(path: string): string {
  return folderLabel(path, useHomeDir());
}
