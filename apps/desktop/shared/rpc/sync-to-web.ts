/**
 * Types the calls that run a sync to the web and tell when the last one happened.
 */
export interface SyncToWebResult {
  lastSyncedAt: string;
  /** Known reasons: "local_upload_incomplete" and "native_conflict". */
  attention: { stream: string; reason: string }[];
}

export interface SyncToWebRpc {
  'syncToWeb.getState': { params: void; result: { lastSyncedAt: string | null } };
  'syncToWeb.run': { params: void; result: SyncToWebResult };
}
