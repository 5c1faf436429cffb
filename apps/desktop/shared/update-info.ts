export type UpdateDownloadState = 'idle' | 'available' | 'downloading' | 'ready' | 'installing' | 'error';

export interface UpdateInfo {
  available: boolean;
  currentVersion: string;
  /** Null until the feed has answered once. */
  latestVersion: string | null;
  downloadState: UpdateDownloadState;
  /** A whole percentage. */
  downloadProgress: number;
  releaseNotes?: string | null;
  error?: string;
  /** Set for a build without a feed, and for a copy that has no way to replace itself. */
  cannotUpdateItself?: true;
}

export const CANNOT_UPDATE_MESSAGE = 'This build does not update itself. Install a newer version to update.';

export type UpdateInstallOutcome =
  { fired: true } | { fired: false; reason: 'stale-manifest-redownload' | 'in-use' };
