import type { Subscribable } from '../emitter';

export interface Release {
  version: string;
  /** Null unless the feed gave them as plain text. */
  releaseNotes: string | null;
}

export interface UpdateEvents {
  checking: [];
  available: [release: Release];
  notAvailable: [release: Release];
  progress: [percent: number];
  downloaded: [release: Release];
  error: [error: Error];
}

export interface UpdateSettings {
  installOnQuit: boolean;
  allowPrerelease: boolean;
  allowDowngrade: boolean;
  channel: string;
  logger: Record<'debug' | 'info' | 'warn' | 'error', (message: unknown) => void>;
}

/** The client of the release feed. Present in packaged builds that were given a feed. */
export interface UpdatesFacet extends Subscribable<UpdateEvents> {
  configure(settings: UpdateSettings): void;
  /** The feed's newest release; null when the client did not ask the feed. */
  check(): Promise<Release | null>;
  download(): Promise<void>;
  /** The version of the validated download that the client holds, if any. */
  getDownloadedVersion(): string | null;
  /** Starts the installer, which ends the process. Rejects when that fails; the application can then only exit. */
  quitAndInstall(options: { relaunch: boolean }): Promise<never>;
}
