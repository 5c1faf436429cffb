import type { AttachmentRef } from '@ostral/action-cards-core/params/attachments';

export interface StageAttachmentInput {
  /** Both ids in their typed form, as a listed card carries them. */
  actionCardId: string;
  workspaceId: string;
  /** From the file dialog: a page never names a path. */
  handle: string;
  filename?: string;
  mimeType?: string;
}

export interface ActionCardsRpc {
  /** Uploads the file. It is on the card only once the page has run "commitAttachment". */
  'actionCards.stageAttachment': { params: StageAttachmentInput; result: { ref: AttachmentRef } };
  /** Where the user's own file lies. Nowhere known for one that was attached on another computer. */
  'actionCards.findAttachment': {
    params: { actionCardId: string; attachmentId: string };
    result: { path?: string };
  };
  /**
   * Which of the card's files the user has changed since they attached them, and which were attached before the agent changed
   * who gets the card.
   */
  'actionCards.listChangedFiles': {
    params: { actionCardId: string; workspaceId: string };
    result: { names: string[]; forOthers: string[] };
  };
  /** When the user sent another answer to the mail that the card answers. */
  'actionCards.findSentAnswer': {
    params: { actionCardId: string; workspaceId: string };
    result: { sentAt?: number };
  };
  /** Reads again what the card answers. The card list tells what came of it. */
  'actionCards.refreshThread': {
    params: { actionCardId: string; workspaceId: string };
    result: Record<string, never>;
  };
}
