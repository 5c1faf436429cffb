/** A file chosen in the open dialog. Pages hold the handle and never learn the path. */
export interface PickedFile {
  handle: string;
  filename: string;
  sizeBytes: number;
}

export interface FileSearchResult {
  name: string;
  path: string;
  type: 'file' | 'directory';
  /** Below the searched folder, with "/" between the segments. */
  relativePath: string;
}

export interface FileStats {
  size: number;
  modifiedAt: number;
}
