/*
 * Fills the data store's home folder, tool icons and themes, each by its own request, so one
 * failure does not hold up the others. Only the themes are loaded again, when the main process
 * invalidates them.
 */
import { ipcClient } from '../../bridge-client/ipc-client';
import { platformServices } from '../../bridge-client/platform-services';
import { resource, rpc } from '../../bridge-client/requests';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import type { Unsubscribe } from '../subscriptions';
import { type DataState, useDataStore } from './data-state';

function load<Key extends keyof DataState>(
  key: Key,
  request: Promise<DataState[Key]>,
  what: string,
  op: string,
): void {
  // Nobody awaits this. A failure is reported and the slice keeps the value it had, since `errors`
  // has entries for cached resources only.
  request.then(
    (value) => useDataStore.setState({ [key]: value }),
    (error: unknown) =>
      rendererErrorReporter.reportError(`Failed to load ${what}`, error, { store: 'data', op }),
  );
}

function loadThemes(): void {
  load('presetThemes', rpc('theme.getPresets'), 'preset themes', 'loadPresetThemes');
  // Only this part of the reply is kept; the presets come from their own call.
  const themes = resource('theme', 'list').then((theme) => theme.workspaceThemes);
  load('workspaceThemes', themes, 'workspace themes', 'loadWorkspaceThemes');
}

/** Loads the slices that are not a resource's own reply. */
export function initAppAssets(): Unsubscribe {
  load('homeDir', platformServices.system.getHomeDir(), 'home folder', 'getHomeDir');
  load('toolIconMappings', rpc('config.getToolIcons'), 'tool icon mappings', 'getToolIconMappings');
  loadThemes();
  return ipcClient.onResourceInvalidated((name) => {
    if (name === 'theme') loadThemes();
  });
}
