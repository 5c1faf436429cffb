import type { AccountSlug, ActionKind, CardParams } from './action-card';
import { err } from './result';

/** Why an integration cannot make a card ready, or cannot apply an edit to it. */
export type PreparationError =
  | { kind: 'no_accounts_connected'; accountKind: string }
  | { kind: 'ambiguous_account'; accountKind: string; candidates: AccountSlug[] }
  | { kind: 'unknown_slug'; slug: string }
  | { kind: 'sender_not_found'; sender: string }
  | { kind: 'account_disconnected'; slug: string }
  | { kind: 'validation_failed'; reason: string };

export type ActionCardCreateError = PreparationError | { kind: 'unknown_kind' | 'backend_failed' };

/** The agent has to know first what the card says now. `says` holds all that the user has changed on it. */
export interface ChangedByUser {
  kind: 'changed_by_user';
  says: CardParams;
  /** By which the agent shows that it has read this. */
  mark: string;
}

export type ActionCardEditError =
  | ActionCardCreateError
  | { kind: 'card_not_found' | 'edit_unsupported' }
  | ChangedByUser
  | { kind: 'fields_not_settable'; cardKind: ActionKind; fields: string[] };

export type ActionCardExecuteError =
  | 'card_not_found'
  | 'already_in_flight'
  | 'invalid_params'
  | 'file_not_renewed'
  | 'backend_failed'
  | 'unknown_kind';

/** `reason` is read by the agent. */
export function validationFailed(reason: string) {
  return err<PreparationError>({ kind: 'validation_failed', reason });
}
