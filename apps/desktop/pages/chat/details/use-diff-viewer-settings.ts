import { isRecord } from '@ostral/core/json/is-record';
import { safeJsonParse } from '@ostral/core/json/safe-json-parse';
import { useEffect, useState } from 'react';
import { rpc } from '../../bridge-client/requests';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import type { DiffViewerSettings } from '../../viewers/diff/diff-toolbar';

/** Rejects for a file that is not a JSON object, so that a save can never replace what the user wrote there. */
async function readPreferences(): Promise<Record<string, unknown>> {
  const preferences = safeJsonParse((await rpc('config.readPreferences')).content);
  if (!isRecord(preferences)) throw new Error('The preferences are not an object');
  return preferences;
}

async function saveSettings(diffViewer: DiffViewerSettings): Promise<void> {
  const content = JSON.stringify(
    { ...(await readPreferences()), diffViewer, updatedAt: Date.now() },
    null,
    2,
  );
  const result = await rpc('config.writePreferences', { content });
  if (!result.success) throw new Error(result.error);
}

function toSettings(stored?: unknown): DiffViewerSettings {
  const { diffStyle, disableBackground } = isRecord(stored) ? stored : {};
  return {
    diffStyle: diffStyle === 'split' ? 'split' : 'unified',
    disableBackground: disableBackground === true,
  };
}

function report(error: unknown): void {
  rendererErrorReporter.reportError('Failed to access diff settings', error);
}

/** How diffs are shown, kept in the preferences file. A change holds for this chat even if it cannot be saved. */
export function useDiffViewerSettings() {
  const [settings, setSettings] = useState(toSettings);
  useEffect(() => {
    readPreferences().then(({ diffViewer }) => setSettings(toSettings(diffViewer)), report);
  }, []);

  function change(next: DiffViewerSettings): void {
    setSettings(next);
    saveSettings(next).catch(report);
  }

  return { diffViewerSettings: settings, onDiffViewerSettingsChange: change };
}
