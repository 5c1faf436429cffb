import { randomBytes } from 'node:crypto';
import { manifestForKind } from '@ostral/action-cards-core/manifest';
import {
  type AttachmentLimits,
  type AttachmentRef,
  type AttachmentUploadInput,
  attachmentMetaFilename,
  attachmentRef,
  attachmentsSchemaFor,
} from '@ostral/action-cards-core/params/attachments';
import { applyAttachments } from '@ostral/action-cards-core/params/param-changes';
import { isRecord } from '@ostral/core/json/is-record';
import { ActionCardId, AttachmentId } from '@ostral/ids/kinds';
import { z } from 'zod';
import { ApiError, notFound } from '../http/api-error';
import type { Database } from '../storage/database';
import { editParams, requireEditable } from './card-changes';
import type { CardStorage, StoredCard } from './card-log';

const SLOT_LIFETIME_MS = 10 * 60_000;

const sendWithAttachments = z.object({
  actionCardId: ActionCardId.schema,
  attachments: z.array(attachmentRef),
});

function requireLimits({ kind }: StoredCard): AttachmentLimits {
  const limits = manifestForKind(kind)?.attachments;
  if (!limits) throw new ApiError(400, 'invalid_request', `A ${kind} card takes no attachments.`);
  return limits;
}

/** Whoever holds `uploadToken` may upload exactly this many bytes, once. */
export function createUploadSlot(db: Database, card: StoredCard, file: AttachmentUploadInput) {
  requireEditable(card);
  if (file.sizeBytes > requireLimits(card).maxPerFileBytes)
    throw new ApiError(413, 'too_large', 'The attachment exceeds the size limit.');
  const ref: AttachmentRef = { id: AttachmentId.create(), ...file };
  const uploadToken = randomBytes(32).toString('base64url');
  db.run(
    'INSERT INTO action_card_attachments (id, card_id, size_bytes, upload_token, upload_expires_at) VALUES (?, ?, ?, ?, ?)',
    ref.id,
    card.id,
    file.sizeBytes,
    uploadToken,
    Date.now() + SLOT_LIFETIME_MS,
  );
  return {
    uploadToken,
    ref,
    contentDisposition: `attachment; filename*=UTF-8''${attachmentMetaFilename(file.filename)}`,
  };
}

export async function receiveUpload(
  { db, vault }: CardStorage,
  uploadToken: string,
  request: Request,
): Promise<void> {
  const slot = db.get<{ id: string; sizeBytes: number }>(
    `UPDATE action_card_attachments SET upload_token = NULL WHERE upload_token = ? AND upload_expires_at > ?
     RETURNING id, size_bytes AS sizeBytes`,
    uploadToken,
    Date.now(),
  );
  if (!slot) throw notFound('The upload slot');
  // The server reads no more of a body than its declared length, and fails one that is cut short.
  if (request.headers.get('content-length') !== String(slot.sizeBytes)) {
    throw new ApiError(400, 'invalid_request', `The upload must be exactly ${slot.sizeBytes} bytes long.`);
  }
  const content = Buffer.from(await request.arrayBuffer()).toString('base64');
  db.run('UPDATE action_card_attachments SET sealed = ? WHERE id = ?', vault.seal(content), slot.id);
}

/** Adds or removes one file, against the list that the card holds at this moment. */
export function commitAttachment(
  storage: CardStorage,
  card: StoredCard,
  op: 'add' | 'remove',
  ref: AttachmentRef,
): void {
  const params = isRecord(card.params) ? card.params : {};
  const others = z
    .array(attachmentRef)
    .catch([])
    .parse(params.attachments)
    .filter(({ id }) => id !== ref.id);
  if (op === 'remove') {
    editParams(storage, card, { params: applyAttachments(params, others) });
    return;
  }
  const upload = storage.db.get(
    'SELECT 1 FROM action_card_attachments WHERE id = ? AND card_id = ? AND size_bytes = ? AND sealed IS NOT NULL',
    ref.id,
    card.id,
    ref.sizeBytes,
  );
  if (!upload) throw notFound('The uploaded file');
  const attachments = attachmentsSchemaFor(requireLimits(card)).parse([...others, ref]);
  editParams(storage, card, { params: applyAttachments(params, attachments) });
}

/** A card that is sent or dismissed has no more use for its files. */
export function discardAttachments(db: Database, cardId: string): void {
  db.run('DELETE FROM action_card_attachments WHERE card_id = ?', cardId);
}

/**
 * A send names its files by reference, which an outside MCP server cannot resolve: each gains `contentBase64`.
 * Only the files of a card that is being sent are given out. Other arguments come back as they are.
 */
export function withAttachmentContents(
  { db, vault }: CardStorage,
  workspaceId: string,
  args: Record<string, unknown>,
): Record<string, unknown> {
  const send = sendWithAttachments.safeParse(args).data;
  if (!send) return args;
  const attachments = send.attachments.map((ref) => {
    const row = db.get<{ sealed: Uint8Array }>(
      `SELECT sealed FROM action_card_attachments AS file JOIN action_cards AS card ON card.id = file.card_id
       WHERE file.id = ? AND card.id = ? AND card.workspace_id = ? AND card.status = 'executing' AND sealed IS NOT NULL`,
      ref.id,
      ActionCardId.uuid(send.actionCardId),
      workspaceId,
    );
    const contentBase64 = row && vault.unseal(row.sealed);
    if (!contentBase64) throw notFound(`The attachment "${ref.filename}"`);
    return { ...ref, contentBase64 };
  });
  return { ...args, attachments };
}
