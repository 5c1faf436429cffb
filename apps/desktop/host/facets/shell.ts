import type { Rectangle } from '@ostral/contract/rectangle';

/** Hands things to the operating system. Nothing is checked here, and a refusal rejects. */
export interface ShellFacet {
  openExternal(url: string): Promise<void>;
  openPath(path: string): Promise<void>;
  showItemInFolder(path: string): Promise<void>;
}

export interface FileDragFacet {
  /** Drags the file out of the page, under the system's icon for it or a transparent one. */
  start(pageId: number, path: string): Promise<void>;
}

/** Answers a "thumbnail://<host>/<percent-encoded path>" URL. */
export type ThumbnailHandler = (url: string) => Promise<Response>;

export interface ThumbnailsFacet {
  /** Serves what pages ask for through `thumbnailUrl`. */
  setHandler(handler: ThumbnailHandler): void;
  /** The system's own preview of a file, as PNG; null when it has none. Absent on Linux. */
  createFromFile?(path: string, size: Pick<Rectangle, 'width' | 'height'>): Promise<Uint8Array | null>;
}
