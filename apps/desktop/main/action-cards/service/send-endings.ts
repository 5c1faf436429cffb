import { statusChangedPayload } from '@ostral/action-cards-core/events';
import { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';
import { z } from 'zod';
import { CardRecords } from './card-records';

const sendEnding = z.object({
  id: ActionCardId.schema,
  workspaceId: WorkspaceId.schema,
  payload: statusChangedPayload,
  /** By which the agent can follow a call that was placed. */
  callId: z.string().optional(),
  /** The session may hear of it only days later. */
  endedAt: z.number().optional(),
});

export type SendEnding = z.output<typeof sendEnding>;

/**
 * How sends ended, until the backend and the session know: to tell them, and to refuse a second send. After a restart
 * nobody else could tell whether a message has gone out.
 */
export class SendEndings extends CardRecords<SendEnding> {
  constructor() {
    super('unrecorded-sends.json', 'endings', sendEnding);
  }

  has(id: ActionCardId): boolean {
    return this.get(id) !== undefined;
  }

  isSent(id: ActionCardId): boolean {
    return this.get(id)?.payload.status === 'executed';
  }
}
