import type { FileFilter, MessageBoxContent } from '@ostral/contract/host-dialog';

interface DialogOptions {
  /** The window that the dialog belongs to. It stands alone when there is none. */
  parentId?: number;
}

export interface FileDialogOptions extends DialogOptions {
  title?: string;
  /** A folder to start in, or the proposed file's name or path. */
  defaultPath?: string;
  filters?: FileFilter[];
}

export interface OpenDialogOptions extends FileDialogOptions {
  multiple?: boolean;
}

export interface MessageBoxOptions extends DialogOptions, MessageBoxContent {}

export interface DialogsFacet {
  /** The chosen files; none when cancelled. */
  openFiles(options?: OpenDialogOptions): Promise<string[]>;
  /** The user may create the folder on the way. Null when cancelled. */
  openFolder(options?: FileDialogOptions): Promise<string | null>;
  /** Asks before it answers an existing file. Null when cancelled. */
  saveFile(options?: FileDialogOptions): Promise<string | null>;
  /** The index of the chosen button; `cancelId` when the box is dismissed. */
  showMessageBox(options: MessageBoxOptions): Promise<number>;
}
