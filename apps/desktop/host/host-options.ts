import type { AppPaths } from './facets/app';

/** What a launcher tells either host. */
export interface HostOptions {
  paths: Pick<AppPaths, 'application' | 'build' | 'resources'>;
  version: string;
  /** Where the application keeps the user's data. Only one instance may use it, whatever it is called. */
  getDataFolder(): string;
  devServerUrl?: string;
  reportFailure(message: string, error: unknown): void;
}
