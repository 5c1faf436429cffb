import type { ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import type { AttachmentRef } from '@ostral/action-cards-core/params/attachments';

/** Answers whether it took the request; otherwise the key press is the composer's. */
export type SendNow = (pressedAt: number) => boolean;

export type CommitAttachment = (op: 'add' | 'remove', ref: AttachmentRef) => Promise<boolean>;

/** What every screen gives a card. */
export interface ActionCardRenderProps {
  card: ActionCard;
  /** `overrides` are the user's unsent edits. */
  onSend: (overrides: CardParams, withChangedFiles?: boolean) => void;
  onChangeAccount: (accountSlug: string) => Promise<boolean>;
  onCommitAttachment: CommitAttachment;
  /** `typed` holds what the stored card lacks. Answers the card that has it, if any does. */
  onSaveTyped: (typed: CardParams) => Promise<ActionCard | undefined>;
  onDismiss: () => void;
  minimized: boolean;
  onToggleMinimize: () => void;
  /** Called with null when the card goes. */
  onShortcutSendRegister?: (cardId: string, sendNow: SendNow | null) => void;
  onOpenUrl?: (url: string) => void;
}

export interface BrandedCardProps extends ActionCardRenderProps {
  /** The address of the service's logo. */
  mediumIcon: string | undefined;
}
