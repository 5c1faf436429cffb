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

/**
 * A file goes as it is when the card is sent, and as it was when it was attached only if it is gone by then. Answers the
 * files that take the place of others.
 */
export async function renewFiles(
  context: ServiceContext,
  card: ActionCard,
  { paramsSchema }: ActionCardIntegration,
): Promise<Result<Renewed, 'file_not_renewed'>> {
  const { backend, paramsWrites, userChanges } = context;
  const renewed = new Map<string, AttachmentRef>();
  for (const file of attachmentsOf(card.params)) {
    const source = userChanges.sourceOf(card.id, file.id);
    const stats = source && (await stat(source.path).catch(() => undefined));
    if (!stats || (stats.mtimeMs === source.modifiedAt && stats.size === file.sizeBytes)) continue;
    const staged = await stageFile(context, card, source.path, file);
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
