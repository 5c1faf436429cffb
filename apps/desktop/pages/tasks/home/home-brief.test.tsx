/*
 * Plays two refreshes against a fake main process and watches the warning toast. Each one clicks
 * the button, pushes a running state, applies a change, then pushes an idle state. The first
 * replaces the brief and must stay silent; the second changes nothing and must warn.
 */
import { fail } from '@ostral/contract/envelope';
import type { HeartbeatState } from '@ostral/core/heartbeat/heartbeat-state';
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { followHeartbeatState } from '../../heartbeat/heartbeat-state';
import { useDataStore } from '../../stores/data/data-state';
import { installMainProcess, settle } from '../../stores/main-process.fixture';
import { appToast } from '../../ui/app-toast';
import { render } from '../../ui/render.fixture';
import { HomeBrief } from './home-brief';

test('a requested sweep that ends without a new brief says so', async () => {
  // Does nothing until a listener is registered, so the fake must be installed and the state
  // followed before the first push.
  let push = (_state: HeartbeatState) => {};
  // With no settings loaded, the check for a switched-off workspace is skipped and the click goes
  // on to request a sweep.
  installMainProcess(
    { 'heartbeatSettings.get': () => fail('provider_unavailable', 'Offline') },
    {
      onHeartbeatStateChange(listener) {
        push = listener;
        return () => {};
      },
    },
  );
  followHeartbeatState();
  const warn = vi.spyOn(appToast, 'warning').mockReturnValue(1);
  const briefFrom = (updatedAt: string) => ({
    taskSweepSummary: {
      ...{ workspaceId: 'one', heartbeatSessionId: null, summary: 'Quiet.', scannedApps: [], updatedAt },
      counts: { created: 0, updated: 0, completed: 0, dismissed: 0 },
    },
  });
  useDataStore.setState(briefFrom('2027-01-01'));
  render(<HomeBrief workspaceId="one" onTodoDraft={() => {}} />);

  async function sweep(change: () => void) {
    fireEvent.click(screen.getByRole('button', { name: /^Refresh brief/ }));
    await act(settle);
    act(() => push({ runningWorkspaceIds: ['one'] }));
    act(change);
    act(() => push({ runningWorkspaceIds: [] }));
  }
  await sweep(() => useDataStore.setState(briefFrom('2027-01-02')));
  expect(warn).not.toHaveBeenCalled();
  // The date stays at 2027-01-02, and the single call counted covers both sweeps.
  await sweep(() => {});
  expect(warn).toHaveBeenCalledOnce();
});
