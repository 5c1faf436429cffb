/** The label of the hidden sessions in which the heartbeat runs. */
export const HEARTBEAT_SESSION_LABEL = 'heartbeat';

/** A chat that the user put under a label of that id is shown, and theirs. */
export function isHeartbeatSession({ label, hidden }: { label?: string; hidden?: boolean }): boolean {
  return label === HEARTBEAT_SESSION_LABEL && hidden === true;
}
