/** The label of the hidden sessions in which the heartbeat runs. */
export const HEARTBEAT_SESSION_LABEL = 'heartbeat';
