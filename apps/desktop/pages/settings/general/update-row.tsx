/*
 * Shows the current version, a text about the update and the one control that fits it. The stored
 * update info and the pending flag of the check are first reduced to a single UpdateState. Text
 * and control both switch on that state, so they cannot contradict each other.
 */
import { CANNOT_UPDATE_MESSAGE } from '@ostral/contract/update-info';
import { useAppStore } from '../../stores/app/app-store';
import { checkForUpdates, downloadUpdate, installUpdate } from '../../stores/app/update-actions';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { Button } from '../../ui/button';
import { ProgressBar } from '../../ui/progress-bar';
import { SettingsRow } from '../../ui/settings/settings-row';
import { deriveUpdateState, type UpdateState } from './update-state';

function describe(state: UpdateState): string | undefined {
  switch (state.kind) {
    case 'manual':
      return CANNOT_UPDATE_MESSAGE;
    case 'error':
      return state.message;
    case 'downloading':
      // The version can still be null at this stage, and the text then reads "Downloading the
      // update…".
      return `Downloading ${state.latestVersion ?? 'the update'}…`;
    case 'available':
      return `Version ${state.latestVersion} is available.`;
    case 'ready':
      return `Version ${state.latestVersion} is ready to install.`;
    // Idle and checking need no text, as the button's own label tells them apart.
    default:
      return undefined;
  }
}

function UpdateControl({ state, onCheck }: { state: UpdateState; onCheck: () => void }) {
  switch (state.kind) {
    case 'manual':
      // There is nothing to press here; the message from describe stands alone.
      return null;
    case 'downloading':
      return <ProgressBar aria-label="Download progress" className="w-32" value={state.progress} />;
    case 'available':
      return (
        <Button size="sm" onClick={() => void downloadUpdate()}>
          Download
        </Button>
      );
    case 'ready':
      return (
        <Button size="sm" onClick={() => void installUpdate()}>
          Restart to update
        </Button>
      );
    // Idle, checking and error end up here, so after a failure the user can start a new check.
    default:
      return (
        <Button variant="outline" size="sm" disabled={state.kind === 'checking'} onClick={onCheck}>
          {state.kind === 'checking' ? 'Checking…' : 'Check for updates'}
        </Button>
      );
  }
}

export function UpdateRow() {
  const info = useAppStore((state) => state.updateInfo);
  // The pending flag comes from this action, while download progress comes from the store.
  const check = useAsyncAction(checkForUpdates);
  const state = deriveUpdateState(info, check.pending);
  return (
    <SettingsRow label={`Version ${info?.currentVersion ?? ''}`} description={describe(state)}>
      <UpdateControl state={state} onCheck={() => void check.trigger()} />
    </SettingsRow>
  );
}
