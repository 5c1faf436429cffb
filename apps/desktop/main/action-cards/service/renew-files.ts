import { stat } from 'node:fs/promises';
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import type { ActionCardIntegration } from '@ostral/action-cards-core/integration';
import { type AttachmentRef, attachmentsOf } from '@ostral/action-cards-core/params/attachments';
import { applyAttachments } from '@ostral/action-cards-core/params/param-changes';
import { err, ok, type Result } from '@ostral/action-cards-core/result';
import type { ServiceContext } from './service-context';
import { stageFile } from './stage-file';

type Renewed = ReadonlyMap<string, AttachmentRef>;

export function withRenewedFiles(card: ActionCard, renewed: Renewed): ActionCard {
  if (renewed.size === 0) return card;
  const attachments = attachmentsOf(card.params).map((file) => renewed.get(file.id) ?? file);
  return { ...card, params: applyAttachments(card.params, attachments) };
}

/** The files that the user has changed since they attached them. One that is gone leaves as it was attached. */
export async function listChangedFiles({ userChanges }: ServiceContext, { id, params }: ActionCard) {
  const changed: { file: AttachmentRef; path: string }[] = [];
  const attached = attachmentsOf(params).map((file) => ({ file, source: userChanges.sourceOf(id, file.id) }));
  // The pages of a scan can have one name. The last alone may have changed since.
  for (const { file, source } of new Map(attached.map((entry) => [entry.source?.path, entry])).values()) {
    if (!source) continue;
    const stats = await stat(source.path).catch(() => undefined);
    // A program that syncs files can round their times.
    if (stats && (Math.abs(stats.mtimeMs - source.modifiedAt) >= 1 || stats.size !== file.sizeBytes))
      changed.push({ file, path: source.path });
  }
  return changed;
}

/** Puts them on the card as they are now. Answers those that take the place of others. */
export async function renewFiles(
  context: ServiceContext,
  card: ActionCard,
  changed: Awaited<ReturnType<typeof listChangedFiles>>,
  { paramsSchema }: ActionCardIntegration,
): Promise<Result<Renewed, 'file_not_renewed'>> {
  const { backend, paramsWrites } = context;
  const renewed = new Map<string, AttachmentRef>();
  for (const { file, path } of changed) {
    const staged = await stageFile(context, card, path, file);
    if (!staged.ok) return err('file_not_renewed');
    renewed.set(file.id, staged.data.ref);
  }
  if (renewed.size === 0) return ok(renewed);
  return paramsWrites.run(card.id, async () => {
    const latest = await backend.findOpen(card);
    if (!latest.ok) return err('file_not_renewed');
    const { params } = withRenewedFiles(latest.value, renewed);
    // Together they may have grown too large.
    const isTaken =
      paramsSchema.safeParse(params).success && (await backend.postEditEvents(card, { params })).ok;
    return isTaken ? ok(renewed) : err('file_not_renewed');
  });
}
