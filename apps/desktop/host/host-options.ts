import type { AppPaths } from './facets/app';

/** What a launcher tells either host. */
export interface HostOptions {
  paths: Pick<AppPaths, 'application' | 'build' | 'resources'>;
  version: string;
  devServerUrl?: string;
  reportFailure(message: string, error: unknown): void;
}
