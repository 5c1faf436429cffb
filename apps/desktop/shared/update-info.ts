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
}

export type UpdateInstallOutcome = { fired: true } | { fired: false; reason: 'stale-manifest-redownload' };
