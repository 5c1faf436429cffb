/*
 * Registers the channels through which a window picks, reads, previews and stores attachments.
 * Picked files go out as handles, which the reading channel resolves to paths again; content kept
 * at that point is used later for thumbnails and storing. Arguments from the window are parsed
 * before use. Failed reads and thumbnails answer null, whereas failures of the dialog and of
 * storing reach the caller.
 */
import { realpath } from 'node:fs/promises';
import { dirname } from 'node:path';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { Sender } from '@ostral/host/facets/channels';
import type { ThumbnailsFacet } from '@ostral/host/facets/shell';
import { readFileAttachment } from '@ostral/shared/attachments/read-file-attachment';
import { readDraftFile } from '@ostral/shared/config/draft-files';
import { findFolder, isOutOfReach } from '@ostral/shared/files/folder-reach';
import { ipcLog } from '@ostral/shared/logging/logger';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { z } from 'zod';
import { attachmentSchema, keepContent, withKeptContent } from '../attachments/draft-file';
import { findOwnFile } from '../attachments/own-file';
import { storeAttachmentToDisk, toStoreAttachmentError } from '../attachments/store-attachment';
import { thumbnailOfBytes, thumbnailOfFile } from './attachment-thumbnails';
import { type FileChannelDeps, getWorkspaceRootForEvent } from './file-channel-deps';
import { listSessionFiles } from './list-workspace-files';
import { resolvePickedFile, toPickedFiles } from './picked-files';

const text = z.string();

async function readPickedAttachment(
  thumbnails: ThumbnailsFacet,
  handle: string,
): Promise<FileAttachment | null> {
  // A handle that resolves to no path ends in null, just like a file that gives no attachment.
  const path = resolvePickedFile(handle);
  const attachment = path && (await readFileAttachment(path));
  if (!attachment) return null;
  // The handler returns nothing, so after a failure the thumbnail is undefined and the attachment
  // goes out without that field.
  const thumbnailBase64 = await thumbnailOfFile(thumbnails, path).catch((error) => {
    ipcLog.info('Quick Look thumbnail failed (using fallback):', toErrorMessage(error));
  });
  // A full disk must not keep the user from attaching it.
  const kept = await keepContent(attachment).catch(() => attachment);
  return thumbnailBase64 ? { ...kept, thumbnailBase64 } : kept;
}

export function registerAttachmentChannels(deps: FileChannelDeps): void {
  const { channels, dialogs, thumbnails } = deps.host;

  /** Where the agent's latest document lies: often a hidden folder, in which nobody would look. */
  async function folderOfLatestResult(sender: Sender, sessionId: string): Promise<string | undefined> {
    const root = getWorkspaceRootForEvent(deps, sender, 'the file dialog');
    // Takes the first listed result that has a stored path, is within reach and still exists; the
    // others are passed over.
    for (const { source, storedPath } of await listSessionFiles(root, sessionId)) {
      if (source !== 'work_result_file' || !storedPath) continue;
      await findFolder(dirname(storedPath));
      if (isOutOfReach(storedPath)) continue;
      // A file that has since been deleted makes realpath reject, which here just moves the search
      // on to the next one.
      const path = await realpath(storedPath).catch(() => undefined);
      if (path) return dirname(await findOwnFile(path));
    }
    return undefined;
  }

  channels.handle('OPEN_FILE_DIALOG', async (sender, sessionId) => {
    // Paths set through the test control replace the dialog. Without a test control, or with no
    // paths set, the dialog opens.
    const preset = deps.testControl?.takeOpenFileDialogPaths();
    if (preset) return toPickedFiles(preset);
    // With no session or no usable result this is undefined, and the dialog gets no folder to
    // start in.
    const defaultPath = sessionId ? await folderOfLatestResult(sender, text.parse(sessionId)) : undefined;
    return toPickedFiles(await dialogs.openFiles({ parentId: sender.id, multiple: true, defaultPath }));
  });

  channels.handle('READ_FILE_ATTACHMENT', async (_sender, handle) => {
    try {
      return await readPickedAttachment(thumbnails, text.parse(handle));
    } catch (error) {
      ipcLog.error('readFileAttachment error:', toErrorMessage(error));
      return null;
    }
  });

  channels.handle('GENERATE_THUMBNAIL', async (_sender, keptAs, mimeType) => {
    try {
      // The id must be a UUID before it is used to read a draft, so a path or other text fails
      // here and the answer is null.
      return await thumbnailOfBytes(
        thumbnails,
        await readDraftFile(z.uuid().parse(keptAs)),
        text.parse(mimeType),
      );
    } catch (error) {
      ipcLog.info('generateThumbnail failed:', toErrorMessage(error));
      recordError(error, { 'error.type': 'generate_thumbnail_failure' });
      return null;
    }
  });

  channels.handle('STORE_ATTACHMENT', async (sender, sessionId, given) => {
    try {
      // The workspace follows from the sending window and not from an argument, so a window cannot
      // name another workspace to store in.
      const workspaceRootPath = getWorkspaceRootForEvent(deps, sender, 'attachment storage');
      const attachment = attachmentSchema.parse(given);
      return await storeAttachmentToDisk(
        deps.host.app,
        workspaceRootPath,
        text.parse(sessionId),
        await withKeptContent(attachment),
      );
    } catch (error) {
      ipcLog.error('storeAttachment error:', toErrorMessage(error));
      // Thrown rather than answered with null, so that the window learns that the attachment was
      // not stored.
      throw toStoreAttachmentError(error);
    }
  });
}
