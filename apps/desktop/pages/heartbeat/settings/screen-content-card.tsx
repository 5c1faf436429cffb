/*
 * Shows the card that lets heartbeat suggestions draw on screen content, and joins two facts that
 * change apart from each other: the user's stored switch and the system's permission. The switch
 * arrives as `isOn` and is written back through the queued settings update. The permission is
 * polled while the card is mounted, and the text and the remedy buttons follow from both.
 */
import type { ScreenPermissionStatus } from '@ostral/contract/rpc/platform';
import { rpc } from '../../bridge-client/requests';
import { setGlobal, updateHeartbeatSettings } from '../write-settings';
import { PermissionCard } from './permission-card';
import { usePolledPermission } from './use-polled-permission';

/**
 * Kept outside the component so that its identity never changes: the polling hook has it among its
 * effect's dependencies, and a new function per render would restart the timer and ask again.
 */
const checkScreenRecordingStatus = async () =>
  (await rpc('platform.getScreenRecordingPermissionStatus')).status;
const openScreenRecordingPane = () => rpc('platform.openScreenRecordingSettings');

/**
 * The order of the tests matters: an unsupported platform is named even when the switch is off,
 * and with the switch off the permission is not mentioned at all.
 */
function describe(isOn: boolean, status: ScreenPermissionStatus | undefined): string {
  if (status === 'unsupported') return 'Unavailable on this platform.';
  if (!isOn) return 'Off. Heartbeat suggestions use app metadata and connected integrations only.';
  if (!status) return 'Checking permission…';
  return status === 'granted'
    ? 'Active — Heartbeat can use on-screen content from the focused app for task suggestions.'
    : 'Screen Recording permission is required. Enable it in System Settings, then return here.';
}

export function ScreenContentCard({ isOn }: { isOn: boolean }) {
  const { status, check } = usePolledPermission(checkScreenRecordingStatus, 'unknown');
  // While the first answer is pending, `status` is undefined and no remedies appear. A failed
  // query gives 'unknown', which does count as lacking, so "Check again" is offered.
  const lacksPermission = isOn && status && status !== 'granted' && status !== 'unsupported';
  return (
    <PermissionCard
      title="Use on-screen content"
      text={describe(isOn, status)}
      switchLabel="Use on-screen content for suggestions"
      isOn={isOn}
      onChange={(useScreenContext) => updateHeartbeatSettings(setGlobal({ useScreenContext }))}
      remedies={
        lacksPermission ? { 'Check again': check, 'Open System Settings': openScreenRecordingPane } : null
      }
    />
  );
}
