/*
 * Offers the switch that makes the heartbeat follow the frontmost macOS app, along with the state
 * of the Accessibility permission this needs. The setting and the permission are separate: the
 * switch writes the first, polling reads the second, and the text and buttons combine both.
 */
import { useEffect, useRef } from 'react';
import { rpc } from '../../bridge-client/requests';
import { trackUiAnalyticsEvent } from '../../telemetry/analytics';
import { setGlobal, updateHeartbeatSettings } from '../write-settings';
import { PermissionCard } from './permission-card';
import { usePolledPermission } from './use-polled-permission';

const checkAccessibilityTrust = async () => (await rpc('platform.isAccessibilityTrusted')).trusted;

/**
 * The keys are the button labels, and "Grant" is also quoted in the text of `describe`, so rename
 * both together.
 */
const REMEDIES = {
  Grant: () => rpc('platform.requestAccessibilityTrust'),
  'Open System Settings': () => rpc('platform.openAccessibilitySettings'),
};

function describe(isOn: boolean, isTrusted: boolean | undefined): string {
  if (!isOn) return 'Off. Heartbeat stays in the sidebar.';
  if (isTrusted === undefined) return 'Checking permission…';
  return isTrusted
    ? 'Active — Heartbeat anchors next to whichever app is frontmost.'
    : 'Click "Grant" to add Ostral to the macOS Accessibility list, then enable the toggle in System Settings.';
}

function setFollowing(followAcrossApps: boolean): void {
  updateHeartbeatSettings(setGlobal({ followAcrossApps }));
  trackUiAnalyticsEvent({
    type: followAcrossApps ? 'heartbeat_follow_enabled' : 'heartbeat_follow_disabled',
    properties: {},
  });
}

export function FollowFocusedAppCard({ isOn }: { isOn: boolean }) {
  const { status: isTrusted } = usePolledPermission(checkAccessibilityTrust, false);
  const previous = useRef(isTrusted);
  useEffect(() => {
    // The first answer is no change and is not reported: undefined to false sends nothing, and a
    // later false to true sends "granted".
    if (previous.current !== undefined && previous.current !== isTrusted)
      trackUiAnalyticsEvent({
        type: isTrusted ? 'heartbeat_follow_permission_granted' : 'heartbeat_follow_permission_denied',
        properties: {},
      });
    previous.current = isTrusted;
  }, [isTrusted]);

  return (
    <PermissionCard
      title="Follow the focused app"
      text={describe(isOn, isTrusted)}
      switchLabel="Heartbeat follows the focused macOS app"
      isOn={isOn}
      onChange={setFollowing}
      remedies={isOn && isTrusted === false ? REMEDIES : null}
    />
  );
}
