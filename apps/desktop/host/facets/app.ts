import type { Unsubscribe } from '@ostral/contract/bridge/transport';
import type { CancellableEvent, Subscribable } from '../emitter';

export interface AppEvents {
  /** Windows: the user may be about to log off, which ends the process without `beforeQuit`. */
  sessionEnding: [];
  /** Someone asked to quit. Prevent it to clean up first, then call `quit` or `exit`. */
  beforeQuit: [event: CancellableEvent];
  /** Nothing quits by itself when the last window closes. */
  allWindowsClosed: [];
  /** The user activated the running application, as by its dock icon. */
  activate: [];
  /** Another launch found the single-instance lock held, and left its arguments. */
  secondInstance: [argv: string[]];
}

export interface AppPaths {
  /** The folder of the package manifest and `node_modules`. */
  readonly application: string;
  /** The build's output: the main script, `bridge`, `pages` and `resources`. */
  readonly build: string;
  /** The shipped copy of `resources`, with the helper scripts compiled to `scripts/<name>.js`. */
  readonly resources: string;
  /** Where a packaged build keeps what lies outside its archive. */
  readonly packageResources: string;
  readonly executable: string;
}

export interface AppFacet extends Subscribable<AppEvents> {
  readonly platform: NodeJS.Platform;
  readonly isPackaged: boolean;
  readonly version: string;
  readonly argv: readonly string[];
  readonly paths: AppPaths;
  /** Set in a development run, where the pages come from the page build tool. */
  readonly devServerUrl: string | undefined;
  /** How to run a helper script: the executable, and the variables that make it a plain script runtime. */
  readonly scriptRuntime: { command: string; env: Record<string, string> };
  /** Also places the user-data folder and names the lock, so it comes before everything else. */
  setName(name: string): void;
  getName(): string;
  getUserDataPath(): string;
  /** False when another instance holds the lock; that instance has then been given this one's arguments. */
  requestSingleInstanceLock(): Promise<boolean>;
  /** For an instance that is about to end, and whose successor may start before it has. */
  releaseSingleInstanceLock(): Promise<void>;
  whenReady(): Promise<void>;
  /** One entry for each of the application's processes. Absent where the host cannot measure them. */
  getProcessFigures?(): { workingSetKb: number }[];
  /** Brings the application to the front, even over another active one. */
  focus(): void;
  /** Raises `beforeQuit` and exits unless it is prevented. */
  quit(): void;
  /** Has the application start again once this process has ended. Absent where a terminal started it. */
  relaunch?(): void;
  /** Ends the process without raising any further event. */
  exit(code: number): void;
}

/** Links opened through the operating system. Without this facet they still arrive as launch arguments. */
export interface DeepLinksFacet {
  registerScheme(scheme: string): void;
  onOpenUrl(listener: (url: string) => void): Unsubscribe;
}

export interface ApplicationsFolderFacet {
  containsApplication(): boolean;
  /** Relaunches from the new place on success. Replaces an installed copy unless that one is running. */
  moveApplication(): boolean;
}
