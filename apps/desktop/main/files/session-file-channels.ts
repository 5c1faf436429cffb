/*
 * Answers a page's requests about the files of a session: reading them in several forms, opening
 * them, showing them in their folder and dragging them out. A request names its file by session id
 * and ref, while the workspace root is looked up from the sender, so the page does not supply it.
 * The reads of content hand this address to the attachment service and unwrap its result. The
 * other channels first resolve the address to a path and then act on that path.
 */
import type { Sender } from '@ostral/host/facets/channels';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { findFileToOpen, findOwnFile } from '../attachments/own-file';
import { sessionFileAttachmentService as files } from '../attachments/session-file-attachment-service';
import { unwrapSessionFile } from '../attachments/session-file-result';
import { findFileToShow } from '../attachments/shown-file';
import { failureMessage } from '../ipc/failure-message';
import { dragFile } from '../platform/drag-file';
import { openFile } from '../platform/open-file';
import { gridThumbnailUrl } from './attachment-thumbnails';
import { type FileChannelDeps, getWorkspaceRootForEvent } from './file-channel-deps';
import { readStats } from './local-file-channels';

type Call = [sender: Sender, ...args: unknown[]];

/**
 * Exactly two strings. A missing, extra or non-string argument throws before the workspace root is
 * looked up.
 */
const refArgs = z.tuple([z.string(), z.string()]);

export function registerSessionFileChannels(deps: FileChannelDeps): void {
  const { channels, shell, thumbnails } = deps.host;

  function locate([sender, ...args]: Call) {
    const [sessionId, ref] = refArgs.parse(args);
    return {
      workspaceRootPath: getWorkspaceRootForEvent(deps, sender, 'session file access'),
      sessionId,
      ref,
    };
  }
  // Serves the channels that need a path instead of content. Because it is async, a throw from
  // `locate` also reaches the caller as a rejection.
  const resolve = async (action: string, call: Call) =>
    unwrapSessionFile(action, await files.resolveSessionAttachment(locate(call)));

  channels.handle('READ_SESSION_FILE', async (...call) => {
    const result = await files.readSessionAttachment(locate(call));
    return unwrapSessionFile('read session file', result).content;
  });
  channels.handle('READ_SESSION_FILE_DATA_URL', async (...call) => {
    const result = await files.readSessionAttachmentDataUrl(locate(call));
    return unwrapSessionFile('read session file as data URL', result).dataUrl;
  });
  channels.handle('READ_SESSION_FILE_THUMBNAIL', async (...call) => {
    const { path } = await resolve('read session file as thumbnail', call);
    return gridThumbnailUrl(thumbnails, await findFileToShow(path));
  });
  channels.handle('READ_SESSION_FILE_BINARY', async (...call) => {
    const result = await files.readSessionAttachmentBinary(locate(call));
    return unwrapSessionFile('read session file as binary', result).content;
  });
  channels.handle('READ_SESSION_FILE_STATS', async (...call) => {
    const { path } = await resolve('stat session file', call);
    return readStats(await findFileToShow(path));
  });
  channels.handle('OPEN_SESSION_FILE', async (...call) => {
    const { path } = await resolve('open session file', call);
    // The catch covers `openFile` alone. `findFileToOpen` is awaited first, as an argument, so its
    // rejection goes out with its own message.
    await openFile(shell, await findFileToOpen(path)).catch((cause) => {
      throw new Error(`Failed to open session file: ${failureMessage(cause, 'Unknown error')}`, { cause });
    });
  });
  channels.handle('SHOW_SESSION_FILE_IN_FOLDER', async (...call) => {
    const { path } = await resolve('show session file in folder', call);
    await shell.showItemInFolder(await findOwnFile(path));
  });
  channels.on('START_SESSION_FILE_DRAG', async (sender, ...args) => {
    // Nothing is returned to the page here, so a failure ends in the log instead of being thrown
    // on.
    try {
      const { path } = await resolve('start session file drag', [sender, ...args]);
      await dragFile(deps.host, sender.id, path);
    } catch (error) {
      ipcLog.error('startSessionFileDrag error:', failureMessage(error, 'Unknown error'));
    }
  });
}
