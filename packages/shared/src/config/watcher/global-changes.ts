/*
 * Handles changes to the configuration, preferences and theme files by reading them again and
 * passing the result to the callbacks. It remembers the known theme ids and the last list of
 * connections, which the two setup methods fill before changes are handled.
 */
import { existsSync } from 'node:fs';
import type { StoredConfig } from '@ostral/core/config/stored-config';
import type { ConfigValidationResult } from '@ostral/core/config/validation-result';
import { getAppThemesDir } from '../config-dir';
import { loadStoredConfig } from '../config-file';
import { loadPreferences } from '../preferences';
import {
  getPresetThemePath,
  listThemeIds,
  loadAppTheme,
  loadPresetTheme,
  loadPresetThemes,
} from '../theme-files';
import { validateConfig } from '../validate-config';
import { validatePreferences } from '../validate-preferences';
import type { ConfigWatcherCallbacks } from './callbacks';

/**
 * The comparison is textual, so reordered connections or keys count as a change, while a missing
 * list equals an empty one.
 */
function connectionsText(config: StoredConfig): string {
  return JSON.stringify(config.llmConnections ?? []);
}

/** Re-reads, validates and reports the files of the configuration folder. */
export class GlobalChanges {
  private knownThemes = new Set<string>();
  private lastLlmConnectionsHash = '';

  constructor(private readonly callbacks: ConfigWatcherCallbacks) {}

  scanAppThemes(): void {
    this.knownThemes = new Set(listThemeIds(getAppThemesDir()));
  }

  initLlmConnectionsHash(): void {
    const config = loadStoredConfig();
    if (config) this.lastLlmConnectionsHash = connectionsText(config);
  }

  /**
   * The general callback runs before the one for connections. A file that fails validation reaches
   * neither, and the remembered connections stay as they were.
   */
  handleConfigChange(): void {
    if (!this.passes('config.json', validateConfig())) return;
    const config = loadStoredConfig();
    if (!config) {
      this.callbacks.onError?.('config.json', new Error('Failed to load config'));
      return;
    }
    this.callbacks.onConfigChange?.(config);

    const connections = connectionsText(config);
    if (connections === this.lastLlmConnectionsHash) return;
    // Stored before the callback runs, so a callback that throws does not cause the same list to
    // be reported again.
    this.lastLlmConnectionsHash = connections;
    this.callbacks.onLlmConnectionsChange?.(config.llmConnections ?? []);
  }

  handlePreferencesChange(): void {
    if (!this.passes('preferences.json', validatePreferences())) return;
    this.callbacks.onPreferencesChange?.(loadPreferences());
  }

  handleAppThemeChange(): void {
    this.callbacks.onAppThemeChange?.(loadAppTheme());
  }

  handlePresetThemeChange(themeId: string): void {
    // An existing file makes its id known. A missing file is reported only if `delete` finds the
    // id, so a second event for the same removal ends here.
    if (existsSync(getPresetThemePath(themeId))) this.knownThemes.add(themeId);
    else if (!this.knownThemes.delete(themeId)) return;
    this.callbacks.onPresetThemeChange?.(themeId, loadPresetTheme(themeId));
    this.callbacks.onPresetThemesListChange?.(loadPresetThemes());
  }

  private passes(file: string, result: ConfigValidationResult): boolean {
    if (!result.valid) this.callbacks.onValidationError?.(file, result);
    return result.valid;
  }
}
