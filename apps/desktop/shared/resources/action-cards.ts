import type { ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import type { AwaitedReplyWatcher } from '@ostral/action-cards-core/awaited-reply';
import type { AttachmentRef } from '@ostral/action-cards-core/params/attachments';
import type { SendError } from '@ostral/action-cards-core/send-error';

/** `workspaceId` is the bare UUID, and `id` the card's typed id. */
export type ActionCardCommand = { workspaceId: string; id: string } & (
  | {
      action: 'send';
      /** Complete, with the user's edits: exactly what is approved. */
      params?: CardParams;
      /** The account that the card showed. */
      accountSlug?: string | null;
      /** Whether the files go that the user has changed since they attached them, or what was attached. */
      withChangedFiles?: boolean;
    }
  | { action: 'dismiss' }
  | { action: 'cancelAwaitedReply' }
  | { action: 'edit'; field: string; value: unknown }
  /** What the user has typed in the card, by field. */
  | { action: 'saveTyped'; typed: CardParams }
  | { action: 'commitAttachment'; op: 'add' | 'remove'; ref: AttachmentRef }
);

/** A send that failed is a request that succeeded. */
export type SendOutcome =
  | { outcome: 'executed' /** It went out, but the card list cannot say so yet. */; isUnrecorded?: true }
  | { outcome: 'failed'; sendError: SendError };

export interface ActionCardsResource {
  /** The cards that are neither sent nor dismissed. */
  list: { params: { workspaceId: string }; result: ActionCard[] };
  /** "send" answers its outcome, "cancelAwaitedReply" whether there was a watch, and the rest the changed card. */
  run: { params: ActionCardCommand; result: SendOutcome | { canceled: boolean } | ActionCard };
}

export interface AwaitedRepliesResource {
  list: { params: { workspaceId: string }; result: AwaitedReplyWatcher[] };
}
