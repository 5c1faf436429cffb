import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { repliedMessageId } from '@ostral/action-cards-core/params/email-destination';
import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import type { ServiceContext } from './service-context';

/** The cards that answer the same mail, but for dismissed ones. None is known while the backend cannot be asked. */
export async function listOtherAnswers({ backend }: ServiceContext, card: ActionCard): Promise<ActionCard[]> {
  const messageId = repliedMessageId(card.params);
  if (!messageId) return [];
  const listed = await backend.list(card.workspaceId, ['executed', ...OPEN_STATUSES]);
  return (listed.ok ? listed.value : []).filter(
    ({ id, kind, params }) => id !== card.id && kind === card.kind && repliedMessageId(params) === messageId,
  );
}
