import type { HeartbeatSettings, VersionedHeartbeatChoices } from '@ostral/core/heartbeat/heartbeat-settings';

export interface HeartbeatSettingsResource {
  get: { params: void; result: HeartbeatSettings };
  /** Takes the record that the page holds, changed. It fails with "conflict" when that record is out of date. */
  update: { params: VersionedHeartbeatChoices; result: HeartbeatSettings };
  run: { params: { action: 'reset' } | { action: 'reconcileActivation'; workspaceId: string }; result: void };
}
