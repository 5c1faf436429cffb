import type { AttachmentRef } from '@ostral/action-cards-core/params/attachments';
import type { ActionCardId } from '@ostral/ids/kinds';

/** The backend holds the bytes under the card, so a send carries only the references. */
export function attachmentArguments(actionCardId: ActionCardId, attachments: AttachmentRef[] | undefined) {
  return attachments?.length ? { actionCardId, attachments } : {};
}
