export interface HeartbeatRpc {
  /** Answers at once. The run is followed through the pushed heartbeat state. */
  'heartbeat.run': { params: { workspaceId: string }; result: { queued: true } };
}
