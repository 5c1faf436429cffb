/**
 * Holds the statuses of a card and the table of changes between them. The questions below are
 * answered from that table, so a new change there also alters what can be sent or edited.
 */
export const ACTION_CARD_STATUS_VALUES = [
  'awaiting_auth',
  'pending',
  'executing',
  'executed',
  'failed',
  'dismissed',
] as const;

export type ActionCardStatus = (typeof ACTION_CARD_STATUS_VALUES)[number];

export const INITIAL_STATUSES = ['pending', 'awaiting_auth'] as const;

export const CLOSED_STATUSES: readonly ActionCardStatus[] = ['executed', 'dismissed'];

/** Every other status. */
export const OPEN_STATUSES: readonly ActionCardStatus[] = ['pending', 'awaiting_auth', 'executing', 'failed'];

/** Parking a card and releasing it are not here: both travel with an edit, which names the account. */
const STATUS_CHANGES: Record<ActionCardStatus, readonly ActionCardStatus[]> = {
  awaiting_auth: ['failed', 'dismissed'],
  pending: ['executing', 'dismissed'],
  executing: ['executed', 'failed'],
  failed: ['executing', 'dismissed'],
  executed: [],
  dismissed: [],
};

export function canChangeStatus(from: ActionCardStatus, to: ActionCardStatus): boolean {
  return STATUS_CHANGES[from].includes(to);
}

/**
 * True for "pending" and also for "failed", which may be tried again.
 */
export function isReadyToSend(status: ActionCardStatus): boolean {
  return canChangeStatus(status, 'executing');
}

/**
 * A parked card cannot go straight to "executing", so it is named here to stay editable.
 */
export function isEditable(status: ActionCardStatus): boolean {
  return status === 'awaiting_auth' || isReadyToSend(status);
}
