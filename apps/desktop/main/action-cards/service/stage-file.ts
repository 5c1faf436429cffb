/*
 * Puts a file from disk into the backend's storage in two steps: the backend hands out an upload
 * slot for the card, then the bytes go straight to the slot's address. Failures come back as
 * results that can be shown to the user, and are recorded as telemetry on the way. The file's
 * source is noted after the upload has succeeded, which is what later lets a changed file be
 * recognised. Putting the returned ref on the card is left to the caller.
 */
import { constants, openAsBlob } from 'node:fs';
import { access, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { Attributes } from '@opentelemetry/api';
import {
  type AttachmentRef,
  attachmentMetaFilename,
  attachmentRef,
} from '@ostral/action-cards-core/params/attachments';
import { fail, type IpcFailure, ok } from '@ostral/contract/envelope';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { uploadTimeMs } from '@ostral/core/files/upload-time';
import { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';
import { recordError, recordWarning } from '@ostral/shared/telemetry/record-error';
import { z } from 'zod';
import { jsonRequest } from '../../backend/api-client';
import { readBackendData } from '../../backend/backend-envelope';
import type { CardRef } from './card-backend';
import type { ServiceContext } from './service-context';

/**
 * The whole time for the slot request. The upload gets this plus an allowance for its size.
 */
const REQUEST_TIMEOUT_MS = 30_000;
const DEFAULT_MIME_TYPE = 'application/octet-stream';
/**
 * Worded to follow both "Timed out trying to" and "Failed to".
 */
const STAGE_ACTIONS = { slot: 'create upload slot', put: 'upload attachment' };

const slotAnswer = z.object({
  slot: z.object({ uploadUrl: z.url(), contentDisposition: z.string(), ref: attachmentRef }),
});

type Slot = z.infer<typeof slotAnswer>['slot'];

function attributesOf({ id, workspaceId }: CardRef): Attributes {
  return { 'action.card_id': ActionCardId.uuid(id), 'workspace.id': WorkspaceId.uuid(workspaceId) };
}

/**
 * Refuses a file for what it is, so the answer carries no retry hint, unlike a failed upload.
 */
export function rejectFile(reason: string, message: string, card?: CardRef): IpcFailure {
  recordWarning('action_card.attachment_rejected', message, {
    'error.type': 'attachment_rejected',
    'attachment.reject_reason': reason,
    ...(card && attributesOf(card)),
  });
  return fail('input_invalid', message);
}

function uploadFailure(
  stage: keyof typeof STAGE_ACTIONS,
  error: unknown,
  attributes: Attributes,
): IpcFailure {
  const details = { 'error.type': 'attachment_upload_failed', 'upload.stage': stage, ...attributes };
  const action = STAGE_ACTIONS[stage];
  // AbortSignal.timeout rejects with a TimeoutError. Running out of time is recorded as a warning,
  // other failures as errors, and both may be retried.
  if (error instanceof Error && (error.name === 'TimeoutError' || error.name === 'AbortError')) {
    recordWarning('action_card.attachment_upload_failed', error, details);
    return fail('internal', `Timed out trying to ${action}.`, { kind: 'retry' });
  }
  recordError(error, details);
  return fail('internal', `Failed to ${action}: ${toErrorMessage(error)}`, { kind: 'retry' });
}

/**
 * fetch resolves for a 403 or a 500 too, so these have to be thrown to reach the caller's catch.
 * At most 200 characters of the body go into the message.
 */
async function requireSuccess(response: Response): Promise<void> {
  if (!response.ok) throw new Error(`${response.status} ${(await response.text()).slice(0, 200)}`);
}

/** The slot's address is pre-signed for exactly these headers, and gets none of the backend's credentials. */
async function upload(path: string, { uploadUrl, contentDisposition, ref }: Slot): Promise<void> {
  // Both bounds of the length range are the ref's size, so 2048 bytes give "2048,2048" and a body
  // of another size is refused.
  const response = await fetch(uploadUrl, {
    method: 'PUT',
    // Streamed from disk, with its size as the Content-Length.
    body: await openAsBlob(path),
    headers: {
      'Content-Type': ref.mimeType,
      'x-goog-content-length-range': `${ref.sizeBytes},${ref.sizeBytes}`,
      'x-goog-meta-original-filename': attachmentMetaFilename(ref.filename),
      'x-goog-meta-original-mimetype': ref.mimeType,
      'x-goog-content-disposition': contentDisposition,
    },
    signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS + uploadTimeMs(ref.sizeBytes)),
  });
  await requireSuccess(response);
  // The body of the answer is not needed, and cancelling it frees the connection.
  await response.body?.cancel();
}

/** Uploads a file for the card, which does not hold it yet, and remembers where it came from. */
export async function stageFile(
  { backendFetch, userChanges }: ServiceContext,
  card: CardRef,
  path: string,
  { filename, mimeType }: Partial<Pick<AttachmentRef, 'filename' | 'mimeType'>>,
) {
  // Of one that may not be read, the upload would say that the network failed.
  const stats = await access(path, constants.R_OK)
    .then(() => stat(path))
    .catch(() => undefined);
  // Folders and empty files end here as well, before a slot is asked for.
  if (!stats?.isFile() || stats.size === 0)
    return rejectFile('not_readable', 'This file could not be read.', card);
  // An empty name or type counts as none. A renewed file keeps the name and type of the one it
  // replaces, but takes its size from disk.
  const file = {
    filename: filename || basename(path),
    mimeType: mimeType || DEFAULT_MIME_TYPE,
    sizeBytes: stats.size,
  };

  // Declared outside the try, so that the catch can tell which step failed.
  let stage: keyof typeof STAGE_ACTIONS = 'slot';
  try {
    const response = await backendFetch(`/api/v1/action-cards/${ActionCardId.uuid(card.id)}/attachments`, {
      ...jsonRequest('POST', { workspaceId: WorkspaceId.uuid(card.workspaceId), ...file }),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    });
    // Ahead of the general check, which would offer a retry that cannot help with a file this
    // large.
    if (response.status === 413) return fail('input_invalid', 'Attachment exceeds the size limit.');
    await requireSuccess(response);
    const { slot } = await readBackendData(response, slotAnswer);
    stage = 'put';
    await upload(path, slot);
    // The time is the one read before the upload. If the file is saved again meanwhile, its time
    // on disk differs from this one, and listChangedFiles reports it.
    userChanges.addFile(card.id, { id: slot.ref.id, path, modifiedAt: stats.mtimeMs });
    return ok({ ref: slot.ref });
  } catch (error) {
    return uploadFailure(stage, error, { ...attributesOf(card), 'upload.size_bytes': file.sizeBytes });
  }
}
