export interface FileFilter {
  name: string;
  /** Without the dot; "*" stands for all files. */
  extensions: string[];
}

export interface MessageBoxContent {
  type: 'info' | 'question' | 'warning' | 'error';
  title?: string;
  message: string;
  detail?: string;
  buttons: string[];
  /** The button that has the focus; the first when absent. */
  defaultId?: number;
  /** The answer when the box is dismissed; the first button when absent. */
  cancelId?: number;
}

export interface FilePickerContent {
  mode: 'file' | 'files' | 'folder' | 'save';
  title: string;
  folder: string;
  /** The proposed name, when saving. */
  name: string;
  filters: FileFilter[];
}

export interface FolderListing {
  folder: string;
  /** Null at the root. */
  parent: string | null;
  entries: { name: string; path: string; isFolder: boolean }[];
}

export type HostDialog = { messageBox: MessageBoxContent } | { filePicker: FilePickerContent };

/** Where a dialog's page posts its calls: this prefix, the dialog's token, a slash and the call's name. */
export const HOST_DIALOG_PATH_PREFIX = '/host-dialog/';

/** What the page of a dialog that the host draws itself may ask of the host. */
export interface HostDialogCalls {
  describe: { params: null; result: HostDialog };
  list: { params: { folder: string }; result: FolderListing };
  createFolder: { params: { folder: string; name: string }; result: FolderListing };
  locate: {
    params: { folder: string; name: string };
    result: { path: string; is: 'file' | 'folder' | 'new' };
  };
  /** A button's index or the chosen paths. Null cancels. */
  answer: { params: number | string[] | null; result: null };
}
