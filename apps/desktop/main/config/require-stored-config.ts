import { getConfigFilePath } from '@ostral/shared/config/config-dir';
import { loadStoredConfig } from '@ostral/shared/config/config-file';

/** Setters do nothing without a readable configuration; a page must not be told that its change was saved. */
export function requireStoredConfig(): void {
  if (!loadStoredConfig()) {
    throw new Error(
      `Could not save the setting because ${getConfigFilePath()} cannot be read. Fix that file or restart the app.`,
    );
  }
}
