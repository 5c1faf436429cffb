/*
 * Builds a pending card for tests, with new ids, fixed dates and a presentation worked out from
 * its kind and params. The caller's fields are spread last and win over the defaults. Kind and
 * params are read out beforehand, so that the presentation fits them too.
 */
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { emailPresentation, messagingPresentation } from '@ostral/action-cards-core/presentation';
import { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';

/** A draft that waits, by default of a message to `label`. */
export function actionCard(label: string, fields: Partial<ActionCard> = {}): ActionCard {
  const {
    kind = 'slack_send',
    params = { destination: { mode: 'existing_chat', chatId: 'C1', label }, message: `To ${label}` },
  } = fields;
  return {
    id: ActionCardId.fromUuid(crypto.randomUUID()),
    workspaceId: WorkspaceId.fromUuid(crypto.randomUUID()),
    sessionId: 's',
    kind,
    status: 'pending',
    params,
    context: null,
    accountSlug: null,
    sendError: null,
    createdAt: new Date(1000),
    latestEventCreatedAt: new Date(1000),
    presentation: (kind === 'gmail_send' ? emailPresentation : messagingPresentation)(kind, params, null),
    ...fields,
  };
}
