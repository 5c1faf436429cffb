import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { UNREADABLE_REASONS } from '@ostral/core/transcript/unreadable-reason';
import { ipcClient } from '../../bridge-client/ipc-client';
import { appToast, UNTIL_CLOSED } from '../../ui/app-toast';
import { noteMissingFile } from './missing-files';

const namesOf = (files: readonly { name: string }[]) => files.map(({ name }) => name).join(', ');

async function storeOne(sessionId: string, attachment: FileAttachment) {
  try {
    return { attachment, stored: await ipcClient.storeAttachment(sessionId, attachment) };
  } catch (error) {
    console.warn(`Failed to store attachment "${attachment.name}":`, error);
    return { attachment, stored: null };
  }
}

/**
 * Writes a message's attachments into its session. Those that fail are answered as `leftOver`, and the user is told which.
 * It rejects when nothing is left of a message without text.
 */
export async function storeAttachments(sessionId: string, files: readonly FileAttachment[], text: string) {
  const outcomes = await Promise.all(files.map((file) => storeOne(sessionId, file)));
  const kept = outcomes.filter((outcome) => outcome.stored !== null);
  const failed = outcomes.flatMap(({ attachment, stored }) => (stored ? [] : attachment));
  const unreadable = kept.filter(({ stored }) => stored.conversionFailed);

  if (kept.length === 0 && !text.trim()) throw new Error(`Could not attach ${namesOf(failed)}`);
  for (const { name } of failed) noteMissingFile(sessionId, name);
  if (failed.length > 0) {
    console.warn(`${failed.length} attachment(s) failed to store`);
    const what = failed.length === 1 ? 'file' : `${failed.length} files`;
    appToast.error(`Could not attach ${what}`, { description: namesOf(failed), ...UNTIL_CLOSED });
  }
  if (unreadable.length > 0) {
    const what = unreadable.length === 1 ? 'Attachment' : `${unreadable.length} attachments`;
    appToast.warning(`${what} sent without a readable preview`, {
      description: unreadable
        .map(({ stored: { name, unreadable = 'failed' } }) => `${name} ${UNREADABLE_REASONS[unreadable]}.`)
        .join(' '),
    });
  }
  return { stored: kept.map(({ stored }) => stored), leftOver: failed };
}
