/*
 * Keeps the diff settings in state, starting from defaults until the stored preferences arrive. A
 * change is shown at once and then written, and failures of either step are only reported.
 */
import type { DiffViewerPreferences } from '@ostral/core/config/user-preferences';
import { useEffect, useState } from 'react';
import { rpc } from '../../bridge-client/requests';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import type { DiffViewerSettings } from '../../viewers/diff/diff-toolbar';

/**
 * Fills each missing field by itself: nothing stored gives unified with backgrounds, while `{
 * disableBackground: true }` gives unified without them.
 */
function toSettings({ diffStyle = 'unified', disableBackground = false }: DiffViewerPreferences = {}) {
  return { diffStyle, disableBackground };
}

function report(error: unknown): void {
  rendererErrorReporter.reportError('Failed to access diff settings', error);
}

/** How diffs are shown, kept in the preferences file. A change holds for this chat even if it cannot be saved. */
export function useDiffViewerSettings() {
  const [settings, setSettings] = useState<DiffViewerSettings>(() => toSettings());
  useEffect(() => {
    // Runs once for each mount, so a later edit of the file is not picked up here.
    rpc('config.readPreferences').then(({ diffViewer }) => setSettings(toSettings(diffViewer)), report);
  }, []);

  function change(next: DiffViewerSettings): void {
    setSettings(next);
    rpc('config.writePreferences', { diffViewer: next }).catch(report);
  }

  return { diffViewerSettings: settings, onDiffViewerSettingsChange: change };
}
