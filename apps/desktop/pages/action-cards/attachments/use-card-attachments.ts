/*
 * Keeps a card's attachment list and carries out attaching, removing and opening. A picked file is
 * checked against the limits, staged, put in the card's draft and then committed; removal takes
 * the same draft-then-commit path. The draft store, keyed by card id, holds the shown list and the
 * number of uploads, so code that runs after an await reads it afresh instead of using values from
 * the render.
 */
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { manifestForKind } from '@ostral/action-cards-core/manifest';
import type { AttachmentLimits, AttachmentRef } from '@ostral/action-cards-core/params/attachments';
import type { PickedFile } from '@ostral/contract/local-files';
import { isWrittenIn } from '@ostral/core/files/file-attachment';
import { getFileType, getMimeType } from '@ostral/core/files/file-type';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { platformServices } from '../../bridge-client/platform-services';
import { rpc } from '../../bridge-client/requests';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { invalidateResource } from '../../stores/data/data-store';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { appToast } from '../../ui/app-toast';
import { useLatest } from '../../ui/use-latest';
import {
  cardDrafts,
  effectiveAttachments,
  getCardDraft,
  storedAttachments,
  useCardDraft,
} from '../draft-store';
import type { CommitAttachment } from '../render-props';
import { checkAttachmentLimits, formatAttachmentSize } from './check-attachment-limits';

export type CardAttachments = ReturnType<typeof useCardAttachments>;

/**
 * The error goes to the reporter in full, while the user sees its readable message, or `fallback`
 * when that is empty.
 */
function reportUploadFailure(title: string, error: unknown, fallback: string): void {
  rendererErrorReporter.reportError('Action card attachment upload failed', error, {
    'error.type': 'action_card_attachment_failed',
  });
  appToast.error(title, { description: getUserErrorMessage(error) || fallback });
}

/** A card's files. The list changes at once, and after a failure it is again what the card says. */
export function useCardAttachments(card: ActionCard, commit: CommitAttachment) {
  // Undefined for a kind that takes no attachments, which turns `enabled` off, disables the button
  // and makes a click do nothing.
  const limits = manifestForKind(card.kind)?.attachments;
  const draft = useCardDraft(card.id);
  const attachments = effectiveAttachments(draft, card);
  // Decides which chips can be removed: a file that is in the draft but not yet in the stored list
  // has no remove button.
  const stored = storedAttachments(card);
  // The stored list moves on between the files of one pick.
  const latestCard = useLatest(card);
  const { onOpenFile } = usePlatformActionsContext();

  const findAttachment = async (attachmentId: string) =>
    (await rpc('actionCards.findAttachment', { actionCardId: card.id, attachmentId })).path;

  /** Answers whether the card has taken it. */
  async function change(op: 'add' | 'remove', ref: AttachmentRef): Promise<boolean> {
    // Filtering first keeps ids unique. Adding `a` to `a, b` gives `b, a`, not a second `a`.
    cardDrafts.setAttachments(latestCard.current, (shown) => [
      ...shown.filter(({ id }) => id !== ref.id),
      ...(op === 'add' ? [ref] : []),
    ]);
    if (await commit(op, ref)) return true;
    // Only the answer may have been lost.
    await invalidateResource('actionCards');
    // Comes after the refetch, so that dropping the draft uncovers the fresh list and not the
    // outdated one. If the commit did get through, the file simply stays.
    cardDrafts.forgetAttachments(card.id);
    return false;
  }

  /** Answers why the card does not take the file. */
  async function attach(
    { handle, filename, sizeBytes }: PickedFile,
    limits: AttachmentLimits,
  ): Promise<string | undefined> {
    const mimeType = getMimeType(filename);
    // Read from the store, not from `draft`: earlier files of the same pick have changed it since
    // this render.
    const current = getCardDraft(card.id);
    const shown = effectiveAttachments(current, latestCard.current);
    // Has to run before the count goes up, or the file would take a place from itself.
    const refusal = checkAttachmentLimits(shown, { sizeBytes, mimeType }, limits, current.uploadingCount);
    if (refusal) return refusal;

    cardDrafts.adjustUploading(card.id, 1);
    try {
      const { ref } = await platformServices.fileDialogs.stageActionCardAttachment({
        actionCardId: card.id,
        workspaceId: card.workspaceId,
        handle,
        filename,
        mimeType,
      });
      // The earlier version is removed only once the new one is in, so a failed add leaves the old
      // file attached.
      if (!(await change('add', ref))) return;
      // Corrected and attached again, a document takes the place of its earlier version.
      const path = isWrittenIn(getFileType(filename)) && (await findAttachment(ref.id));
      // `shown` was read before the upload, so the new file is not in it and cannot remove itself.
      // `path` is false for types `isWrittenIn` turns down, and then no lookups are made.
      for (const earlier of shown)
        if (path && (await findAttachment(earlier.id)) === path) await change('remove', earlier);
    } catch (error) {
      // Caught per file, so one failed upload does not stop the rest of the pick.
      reportUploadFailure(`Upload failed: ${filename}`, error, 'The file could not be uploaded.');
    } finally {
      // Also runs on the early return above; otherwise a spinner would stay and the place would
      // remain taken.
      cardDrafts.adjustUploading(card.id, -1);
    }
  }

  return {
    enabled: Boolean(limits),
    attachments,
    chips: attachments.map((ref) => ({
      ref,
      sizeLabel: formatAttachmentSize(ref.sizeBytes),
      removable: stored.some(({ id }) => id === ref.id),
    })),
    uploadingCount: draft.uploadingCount,
    attachDisabled: !limits || attachments.length >= limits.maxCount,
    async onAttachClick(): Promise<void> {
      if (!limits) return;
      try {
        const files = await platformServices.fileDialogs.openFileDialog(card.sessionId);
        // Groups names by reason to show one message per reason: three oversized files give a
        // single "Cannot attach 3 files" that lists them all.
        const refused = new Map<string, string[]>();
        // One after another, since each check has to count the files accepted before it.
        for (const file of files) {
          const reason = await attach(file, limits);
          if (reason) refused.set(reason, [...(refused.get(reason) ?? []), file.filename]);
        }
        for (const [reason, names] of refused)
          appToast.error(`Cannot attach ${names.length === 1 ? 'file' : `${names.length} files`}`, {
            description: `${reason} ${names.join(', ')}`,
          });
      } catch (error) {
        reportUploadFailure('Upload failed', error, 'Could not open the file dialog.');
      }
    },
    findAttachment,
    async onOpenAttachment(ref: AttachmentRef): Promise<void> {
      // This file comes first, followed by those attached after it. If a later one has the same
      // path, that path no longer stands for this file: with `a` and then `b` at one path, `b`
      // opens and `a` gives the message.
      const fromHere = attachments.slice(attachments.findIndex(({ id }) => id === ref.id));
      const [path, ...later] = await Promise.all(fromHere.map(({ id }) => findAttachment(id)));
      // Another page of the same scan may lie there by now.
      if (path && !later.includes(path)) onOpenFile?.(path);
      else
        appToast.error(`Cannot open ${ref.filename}`, {
          description: 'The file is no longer where it was. It is sent as it was attached.',
        });
    },
    onRemoveAttachment: (ref: AttachmentRef) => change('remove', ref),
  };
}
