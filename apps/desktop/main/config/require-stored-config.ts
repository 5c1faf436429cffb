import { getConfigFilePath } from '@ostral/shared/config/config-dir';
import { loadStoredConfig } from '@ostral/shared/config/config-file';

/**
 * Without a readable configuration, setters do nothing and no workspace is found. A page must not be told that its change
 * was saved, or that its workspace is gone.
 */
export function requireStoredConfig(): void {
  if (!loadStoredConfig())
    throw new Error(`${getConfigFilePath()} cannot be read. Fix that file or restart the app.`);
}
