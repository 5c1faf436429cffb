import type { HeartbeatState } from '@ostral/core/heartbeat/heartbeat-state';
import { create } from 'zustand';
import { ipcClient } from '../bridge-client/ipc-client';

const useHeartbeatState = create<HeartbeatState>(() => ({ runningWorkspaceIds: [] }));

/** Called once for the life of a page, so that a screen opened during a run knows of it. */
export function followHeartbeatState(): () => void {
  return ipcClient.onHeartbeatStateChange((state) => useHeartbeatState.setState(state));
}

export function useIsHeartbeatRunning(workspaceId: string | null | undefined): boolean {
  return useHeartbeatState(({ runningWorkspaceIds }) => runningWorkspaceIds.includes(workspaceId ?? ''));
}

export function useIsAnyHeartbeatRunning(): boolean {
  return useHeartbeatState(({ runningWorkspaceIds }) => runningWorkspaceIds.length > 0);
}
