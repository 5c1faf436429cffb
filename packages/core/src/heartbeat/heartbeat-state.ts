/** Pushed to every window when it changes. No request returns it, so a page starts from an empty list. */
export interface HeartbeatState {
  runningWorkspaceIds: string[];
}
