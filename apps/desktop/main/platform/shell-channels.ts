/*
 * Registers the channels through which a page opens a link, opens or reveals a file, or starts a
 * drag. What arrives is parsed as a string; a path then passes guardedPath and a link
 * assertAllowedExternalUrl before the shell gets it. Failures of the three handled channels go
 * back to the page, while a failed drag ends in the log.
 */
import { assertAllowedExternalUrl } from '@ostral/core/links/external-url';
import { withoutQuery } from '@ostral/core/links/without-query';
import type { Host } from '@ostral/host/host';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { findFileToOpen, findOwnFile } from '../attachments/own-file';
import { failureMessage } from '../ipc/failure-message';
import { dragFile } from './drag-file';
import { openFile } from './open-file';
import { resolveAndValidateFilePath } from './validate-file-path';

async function explainingFailure(
  operation: string,
  phrase: string,
  work: () => Promise<void>,
): Promise<void> {
  try {
    // Called inside the try, so a work function that throws before it returns a promise, as a
    // failed parse in OPEN_URL does, is reported the same way.
    await work();
  } catch (error) {
    const message = failureMessage(error, 'Unknown error');
    ipcLog.error(`${operation} error:`, message);
    throw new Error(`${phrase}: ${message}`);
  }
}

const guardedPath = (path: unknown) => resolveAndValidateFilePath(z.string().parse(path));

/** What pages hand to the operating system: links, and files to open, reveal or drag. */
export function registerShellChannels(host: Host): void {
  const { channels, shell } = host;
  channels.handle('OPEN_URL', (_sender, received) =>
    explainingFailure('openUrl', 'Failed to open URL', () => {
      const url = z.string().parse(received);
      ipcLog.info('[OPEN_URL] Received request:', withoutQuery(url));
      // Opens the address that the check answers, not the text received.
      return shell.openExternal(assertAllowedExternalUrl(url).href);
    }),
  );
  channels.handle('OPEN_FILE', (_sender, requested) =>
    explainingFailure('openFile', 'Failed to open file', async () =>
      openFile(shell, await findFileToOpen(await guardedPath(requested))),
    ),
  );
  channels.handle('SHOW_IN_FOLDER', (_sender, requested) =>
    explainingFailure('showInFolder', 'Failed to show in folder', async () =>
      shell.showItemInFolder(await findOwnFile(await guardedPath(requested))),
    ),
  );
  channels.on('START_DRAG', async ({ id }, path) => {
    // Nothing waits for this channel's outcome, so an error that left the handler would reach
    // nobody.
    try {
      await dragFile(host, id, await guardedPath(path));
    } catch (error) {
      ipcLog.error('startDrag error:', failureMessage(error, 'Unknown error'));
    }
  });
}
