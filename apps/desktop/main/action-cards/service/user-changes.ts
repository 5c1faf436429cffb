import { randomBytes } from 'node:crypto';
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import type { ChangedByUser } from '@ostral/action-cards-core/card-errors';
import { attachmentsOf } from '@ostral/action-cards-core/params/attachments';
import { ActionCardId, AttachmentId } from '@ostral/ids/kinds';
import { z } from 'zod';
import { CardRecords } from './card-records';

const sourceFile = z.object({
  id: AttachmentId.schema,
  path: z.string(),
  /** When it was attached. */
  modifiedAt: z.number(),
  /** Since then, the agent has changed who gets the card. */
  isForOthers: z.boolean().optional(),
});

const userChange = z.object({
  id: ActionCardId.schema,
  /** Keys of the params, and "accountSlug". */
  fields: z.array(z.string()),
  /** When the user last changed one. Earlier versions did not keep it. */
  changedAt: z.number().default(() => Date.now()),
  /** Changes with each change of the user's. An agent that names it has read what the card says. */
  mark: z.string(),
  /** Where the files come from. */
  files: z.array(sourceFile),
});

type SourceFile = z.output<typeof sourceFile>;
type UserChange = z.output<typeof userChange>;

/**
 * What the user has typed or chosen on each open card. The agent changes that only after it was told what the card says
 * now, so every change and withdrawal of the agent's asks `tellFirst`. What it is told holds a mark, which the next try
 * has to name: an agent can call twice before it reads the first answer.
 */
export class UserChanges extends CardRecords<UserChange> {
  constructor() {
    super('edited-cards.json', 'changes', userChange);
  }

  fieldsOf(id: ActionCardId): string[] {
    return this.changeOf(id).fields;
  }

  add(id: ActionCardId, added: readonly string[]): void {
    if (added.length === 0) return;
    const change = this.changeOf(id);
    const fields = [...new Set([...change.fields, ...added])];
    this.keep({ ...change, fields, changedAt: Date.now(), mark: randomBytes(4).toString('hex') });
  }

  /** These are the agent's again. */
  remove(id: ActionCardId, fields: readonly string[]): void {
    if (fields.length === 0) return;
    const change = this.changeOf(id);
    this.keep({ ...change, fields: change.fields.filter((field) => !fields.includes(field)) });
  }

  addFile(id: ActionCardId, file: SourceFile): void {
    const change = this.changeOf(id);
    this.keep({ ...change, files: [...change.files, file] });
  }

  dropFile(id: ActionCardId, fileId: AttachmentId): void {
    const change = this.changeOf(id);
    this.keep({ ...change, files: change.files.filter((file) => file.id !== fileId) });
  }

  /** The files are for those whom the card named when they were attached. */
  readdressFiles(id: ActionCardId): void {
    const change = this.changeOf(id);
    if (change.files.length === 0) return;
    this.keep({ ...change, files: change.files.map((file) => ({ ...file, isForOthers: true })) });
  }

  sourceOf(id: ActionCardId, fileId: AttachmentId): SourceFile | undefined {
    return this.changeOf(id).files.find((file) => file.id === fileId);
  }

  /** By where they lie, as far as that is known: the offers to two clients can have one name. */
  nameFiles({ id, params }: ActionCard): string[] {
    return attachmentsOf(params).map((file) => this.sourceOf(id, file.id)?.path ?? file.filename);
  }

  /**
   * For an agent that is about to change these fields of the user's, and has named the mark `seen`. Answers what it has
   * to be told in place of the change, or nothing when it knows.
   */
  tellFirst(
    card: ActionCard,
    seen: string | undefined,
    fields: readonly string[],
  ): ChangedByUser | undefined {
    const { fields: changed, mark } = this.changeOf(card.id);
    if (mark === seen || fields.length === 0) return undefined;
    const says = Object.fromEntries(changed.map((field) => [field, this.describeField(card, field)]));
    return { kind: 'changed_by_user', says, mark };
  }

  private describeField(card: ActionCard, field: string): unknown {
    if (field === 'accountSlug') return card.accountSlug;
    return field === 'attachments' ? this.nameFiles(card) : (card.params[field] ?? '');
  }

  private changeOf(id: ActionCardId): UserChange {
    return this.get(id) ?? { id, fields: [], changedAt: 0, mark: '', files: [] };
  }
}
