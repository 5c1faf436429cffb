/*
 * Stores the attachments of one message through the main process and sorts the outcomes into
 * stored and failed. The calls run side by side and each catches its own error, so one bad file
 * does not cost the others. Failed files go back to the caller, while one that was stored without
 * a readable preview still counts as stored and only brings a warning.
 */
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { UNREADABLE_REASONS } from '@ostral/core/transcript/unreadable-reason';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { ipcClient } from '../../bridge-client/ipc-client';
import { appToast, UNTIL_CLOSED } from '../../ui/app-toast';
import { noteMissingFile } from './missing-files';

/** Behind the files that it is true of, each reason once. */
function describeFailures(failures: readonly { attachment: FileAttachment; reason: string }[]): string {
  // Groups keep the order in which their reasons first appear. Two files that fail with "Too
  // large." and a third without a reason read `a.pdf, b.pdf: Too large. c.png`.
  return [...Map.groupBy(failures, ({ reason }) => reason)]
    .map(([reason, files]) => {
      const names = files.map(({ attachment }) => attachment.name).join(', ');
      return reason ? `${names}: ${reason}` : names;
    })
    .join(' ');
}

async function storeOne(sessionId: string, attachment: FileAttachment) {
  try {
    return { attachment, stored: await ipcClient.storeAttachment(sessionId, attachment), reason: '' };
  } catch (error) {
    console.warn(`Failed to store attachment "${attachment.name}":`, error);
    // The texts shown to the user already open with "Could not attach", so the prefix would say it
    // twice.
    const reason = getUserErrorMessage(error).replace(/^Failed to store attachment: /, '');
    return { attachment, stored: null, reason };
  }
}

/**
 * Writes a message's attachments into its session. Those that fail are answered as `leftOver`, and the user is told which.
 * It rejects when nothing is left of a message without text.
 */
export async function storeAttachments(sessionId: string, files: readonly FileAttachment[], text: string) {
  // `Promise.all` keeps the order of `files`, and so do the lists filtered from it.
  const outcomes = await Promise.all(files.map((file) => storeOne(sessionId, file)));
  const kept = outcomes.filter((outcome) => outcome.stored !== null);
  const failed = outcomes.filter(({ stored }) => stored === null);
  const unreadable = kept.filter(({ stored }) => stored.conversionFailed);

  // Thrown before a file is noted as missing or a toast is shown, which leaves the report to the
  // caller. With text, the message can go on without its files.
  if (kept.length === 0 && !text.trim()) throw new Error(`Could not attach ${describeFailures(failed)}`);
  for (const { attachment } of failed) noteMissingFile(sessionId, attachment.name);
  if (failed.length > 0) {
    console.warn(`${failed.length} attachment(s) failed to store`);
    const what = failed.length === 1 ? 'file' : `${failed.length} files`;
    appToast.error(`Could not attach ${what}`, { description: describeFailures(failed), ...UNTIL_CLOSED });
  }
  if (unreadable.length > 0) {
    const what = unreadable.length === 1 ? 'Attachment' : `${unreadable.length} attachments`;
    appToast.warning(`${what} sent without a readable preview`, {
      description: unreadable
        .map(({ stored: { name, unreadable = 'failed' } }) => `${name} ${UNREADABLE_REASONS[unreadable]}.`)
        .join(' '),
    });
  }
  return { stored: kept.map(({ stored }) => stored), leftOver: failed.map(({ attachment }) => attachment) };
}
