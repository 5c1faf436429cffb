import type { ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import { attachmentRef } from '@ostral/action-cards-core/params/attachments';
import { ActionCardId } from '@ostral/ids/kinds';
import { z } from 'zod';
import { CardRecords } from './card-records';

const userChange = z.object({
  id: ActionCardId.schema,
  /** Keys of the params, and "accountSlug". */
  fields: z.array(z.string()),
  /** The sessions whose agents have been told since what the card says. */
  toldTo: z.array(z.string()),
});

function describeField({ params, accountSlug }: ActionCard, field: string): unknown {
  if (field === 'accountSlug') return accountSlug;
  const files = field === 'attachments' && attachmentRef.array().safeParse(params.attachments).data;
  return files ? files.map(({ filename }) => filename) : (params[field] ?? '');
}

/**
 * What the user has typed or chosen on each open card. The agent changes that only after it was told what the card says
 * now, so every change and withdrawal of the agent's asks `tellFirst`.
 */
export class UserChanges extends CardRecords<z.output<typeof userChange>> {
  constructor() {
    super('edited-cards.json', 'changes', userChange);
  }

  fieldsOf(id: ActionCardId): string[] {
    return this.get(id)?.fields ?? [];
  }

  /** From now on, no agent knows what the card says. */
  add(id: ActionCardId, fields: readonly string[]): void {
    if (fields.length > 0)
      this.keep({ id, fields: [...new Set([...this.fieldsOf(id), ...fields])], toldTo: [] });
  }

  /** These are the agent's again. */
  remove(id: ActionCardId, fields: readonly string[]): void {
    const change = this.get(id);
    const left = this.fieldsOf(id).filter((field) => !fields.includes(field));
    if (left.length === 0) this.forget(id);
    else if (change && fields.length > 0) this.keep({ ...change, fields: left });
  }

  /**
   * For an agent that is about to change these fields of the user's. Answers what it has to be told in place of the
   * change, or nothing when it knows.
   */
  tellFirst(card: ActionCard, sessionId: string, fields: readonly string[]): CardParams | undefined {
    const change = this.get(card.id);
    if (!change || change.toldTo.includes(sessionId) || fields.length === 0) return undefined;
    this.keep({ ...change, toldTo: [...change.toldTo, sessionId] });
    return Object.fromEntries(change.fields.map((field) => [field, describeField(card, field)]));
  }
}
