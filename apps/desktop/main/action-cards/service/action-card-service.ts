import { homedir } from 'node:os';
import { setImmediate as nextTask } from 'node:timers/promises';
import type { ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import { renderAwaitedReplyAgentNote } from '@ostral/action-cards-core/awaited-reply';
import type { ActionCardExecuteError } from '@ostral/action-cards-core/card-errors';
import type { ParamChange } from '@ostral/action-cards-core/integration';
import { type AttachmentRef, attachmentsOf } from '@ostral/action-cards-core/params/attachments';
import type { IntegrationRegistry } from '@ostral/action-cards-core/registry';
import { err, ok, type Result } from '@ostral/action-cards-core/result';
import { mayHaveGoneOut } from '@ostral/action-cards-core/send-error';
import { describeSent } from '@ostral/action-cards-core/sent-text';
import { type ActionCardStatus, CLOSED_STATUSES, OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { folderLabel } from '@ostral/core/files/folder-label';
import { quoteName } from '@ostral/core/text/quoted-text';
import type { ActionCardId, AttachmentId, WorkspaceId } from '@ostral/ids/kinds';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { isOfferedByBackend } from '@ostral/shared/backend/backend-offer';
import { resolveAwaitingAuth } from './awaiting-auth';
import { CardBackend, type CardRef, type Written } from './card-backend';
import { type CreateCardInput, createCard } from './create-card';
import {
  type AgentRevision,
  type EditedCard,
  editCard,
  saveApproval,
  saveTyped,
  updateParams,
  withdrawCard,
} from './edit-card';
import { type ExecuteOutcome, runExecute } from './execute-card';
import { refreshThread } from './follow-ups';
import { OrderedWork, SharedWork } from './keyed-work';
import { OtherAnswers } from './other-answers';
import { listChangedFiles } from './renew-files';
import { type RecordedSend, RepairPass } from './repair-pass';
import { SendEndings } from './send-endings';
import type { HookContexts, ResolutionNotice, ServiceContext } from './service-context';
import { warn } from './service-log';
import { stageFile } from './stage-file';
import { UserChanges } from './user-changes';

export interface ActionCardServiceDeps extends HookContexts {
  integrations: IntegrationRegistry;
  backendFetch: BackendFetch;
  broadcastInvalidation(resource: 'actionCards'): void;
  /** With the card as it is now. */
  onCardWritten?(card: ActionCard): void;
  onSent?(card: ActionCard): void;
  dispatchActionCardResolution?(notice: ResolutionNotice): void | Promise<void>;
  clock?: () => Date;
}

type WrittenCard = Result<ActionCard, 'backend_failed'>;

function toWrittenCard(operation: string, id: ActionCardId, written: Written): WrittenCard {
  if (written.ok) return ok(written.value.current);
  warn(`${operation} POST failed`, { id, ...written.error });
  return err('backend_failed');
}

/** So that the agent knows which of the user's files a draft has, before it makes a newer one. */
const withFiles = (field: string, files: string[]) =>
  field === 'attachments' && files.length > 0 ? `attachments (${files.join(', ')})` : field;

/** The life of a card, from the agent's draft to its send. The cards are on the backend; only guards are kept here. */
export class ActionCardService {
  readonly integrations: IntegrationRegistry;
  readonly otherAnswers: OtherAnswers;
  private readonly context: ServiceContext;
  private readonly repairPass: RepairPass;
  private readonly executing = new Map<ActionCardId, Promise<unknown>>();
  private readonly inflightDismiss = new SharedWork<WrittenCard>();

  constructor(private readonly deps: ActionCardServiceDeps) {
    const {
      integrations,
      backendFetch,
      buildCreateContext,
      buildExecuteContext,
      clock = () => new Date(),
    } = deps;
    const backend = new CardBackend(backendFetch, integrations, (card) => {
      if (card) {
        this.otherAnswers.noteWritten(card);
        deps.onCardWritten?.(card);
      }
      deps.broadcastInvalidation('actionCards');
    });
    this.otherAnswers = new OtherAnswers(backend);
    this.integrations = integrations;
    this.context = {
      integrations,
      backend,
      backendFetch,
      buildCreateContext,
      buildExecuteContext,
      paramsWrites: new OrderedWork(),
      endings: new SendEndings(),
      userChanges: new UserChanges(),
    };
    this.repairPass = new RepairPass(this.context, this.executing, clock, (card, result) =>
      this.notifyResolution(card, 'executed', result),
    );
  }

  /** A card whose send is cut off would end as unconfirmed. */
  isSending(): boolean {
    return this.executing.size > 0;
  }

  /** For a quit, which would otherwise leave open whether the messages have gone out, and lose what was typed last. */
  async finishWork(): Promise<void> {
    await this.context.paramsWrites.settled();
    // A send begins once what the user has approved is saved.
    await nextTask();
    await Promise.allSettled(this.executing.values());
  }

  create(input: CreateCardInput) {
    return createCard(this.context, input);
  }

  /** As the backend has them. Without statuses it lists all. */
  list({
    workspaceId,
    statuses = [],
  }: {
    workspaceId: WorkspaceId;
    statuses?: readonly ActionCardStatus[];
  }): Promise<Result<ActionCard[], 'backend_failed'>> {
    return this.context.backend.list(workspaceId, statuses);
  }

  /** Also finds a card that was sent or dismissed. */
  async find(
    id: ActionCardId,
    workspaceId: WorkspaceId,
  ): Promise<Result<ActionCard, 'backend_failed' | 'card_not_found'>> {
    const open = await this.context.backend.findOpen({ id, workspaceId });
    if (open.ok || open.error === 'backend_failed') return open;
    const closed = await this.list({ workspaceId, statuses: CLOSED_STATUSES });
    const card = closed.ok && closed.value.find((candidate) => candidate.id === id);
    return card ? ok(card) : open;
  }

  /** Nothing goes out if the card differs from `approved` by the time it is claimed. That defaults to the card as it is now. */
  async execute(
    id: ActionCardId,
    workspaceId: WorkspaceId,
    approved?: ActionCard,
    withChangedFiles?: boolean,
  ): Promise<Result<ExecuteOutcome, ActionCardExecuteError>> {
    if (this.executing.has(id)) return err('already_in_flight');
    // The ending of the card's last send would be taken for that of this one.
    if (this.context.endings.has(id)) return err('backend_failed');
    const send = runExecute(this.context, { id, workspaceId }, approved, withChangedFiles);
    this.executing.set(id, send);
    const release = () => void this.executing.delete(id);
    const result = await send.catch((error) => {
      release();
      throw error;
    });
    const sent = result.ok && result.value.outcome === 'executed' ? result.value : undefined;
    if (sent) this.deps.onSent?.(sent.current);
    if (sent?.isRecorded) {
      // Until then the repair pass must not tell the session too.
      void this.notifyResolution(sent.current, 'executed', sent).then(release);
      return result;
    }
    release();
    if (!result.ok) {
      if (result.error === 'backend_failed') void this.repairPass.repeat(workspaceId);
    } else if (!result.value.isRecorded) {
      this.repairPass.recordSoon();
      this.deps.broadcastInvalidation('actionCards');
    }
    return result;
  }

  /**
   * Lets the backend catch up with the card's last send, without which it takes no change of the card. Answers whether
   * the card has gone out and the backend still does not know.
   */
  async settleLastSend(id: ActionCardId): Promise<boolean> {
    const { endings } = this.context;
    if (endings.has(id) && !this.executing.has(id)) await this.repairPass.recordEndings();
    return !this.executing.has(id) && endings.isSent(id);
  }

  /** Saves the user's edits, and answers the card as they saw it, for `execute`. */
  saveApproval(id: ActionCardId, workspaceId: WorkspaceId, shown: Parameters<typeof saveApproval>[2]) {
    return saveApproval(this.context, { id, workspaceId }, shown);
  }

  stageFile(card: CardRef, path: string, named: Parameters<typeof stageFile>[3]) {
    return stageFile(this.context, card, path, named);
  }

  findFile(id: ActionCardId, fileId: AttachmentId): string | undefined {
    return this.context.userChanges.sourceOf(id, fileId)?.path;
  }

  /** For the agent. */
  nameFiles(card: ActionCard): string[] {
    return this.context.userChanges.nameFiles(card);
  }

  /**
   * Corrected, a file is to go as it is now. Filled in anew for somebody else, it is not. Nor may it be for those whom the
   * agent has put in the place of others. Only the user can tell.
   */
  async listChangedFiles(card: CardRef): Promise<{ names: string[]; forOthers: string[] }> {
    const { backend, userChanges } = this.context;
    const found = await backend.findOpen(card);
    if (!found.ok) return { names: [], forOthers: [] };
    const changed = await listChangedFiles(this.context, found.value);
    const forOthers = attachmentsOf(found.value.params).filter(
      ({ id }) => userChanges.sourceOf(card.id, id)?.isForOthers,
    );
    return {
      names: changed.map(({ file }) => file.filename),
      forOthers: forOthers.map(({ filename }) => filename),
    };
  }

  /** When the user sent another answer to the mail that the card answers, unless this is meant as a second one. */
  async findSentAnswer(card: CardRef): Promise<number | undefined> {
    const found = await this.context.backend.findOpen(card);
    return found.ok ? this.otherAnswers.findSent(found.value) : undefined;
  }

  refreshThread(card: CardRef): Promise<void> {
    return refreshThread(this.context, card);
  }

  async commitAttachment(
    id: ActionCardId,
    workspaceId: WorkspaceId,
    op: 'add' | 'remove',
    ref: AttachmentRef,
  ): Promise<WrittenCard> {
    const { backend, paramsWrites, userChanges } = this.context;
    const written = await paramsWrites.run(id, () => backend.commitAttachment({ id, workspaceId }, op, ref));
    if (written.ok) {
      userChanges.add(id, ['attachments']);
      if (op === 'remove') userChanges.dropFile(id, ref.id);
    }
    return toWrittenCard('commitAttachment', id, written);
  }

  editCard(id: ActionCardId, workspaceId: WorkspaceId, change: ParamChange): Promise<EditedCard> {
    return editCard(this.context, { id, workspaceId }, change);
  }

  saveTyped(id: ActionCardId, workspaceId: WorkspaceId, typed: CardParams): Promise<EditedCard> {
    return saveTyped(this.context, { id, workspaceId }, typed);
  }

  updateParams(id: ActionCardId, workspaceId: WorkspaceId, revision: AgentRevision): Promise<EditedCard> {
    return updateParams(this.context, { id, workspaceId }, revision);
  }

  /** The user's refusal, of which the session is told. */
  dismiss(id: ActionCardId, workspaceId: WorkspaceId): Promise<WrittenCard> {
    return this.inflightDismiss.join(id, async () => {
      // The dismissal clears the error.
      const shown = await this.context.backend.findOpen({ id, workspaceId });
      const dismissed = toWrittenCard(
        'dismiss',
        id,
        await this.context.backend.postStatus({ id, workspaceId }, { status: 'dismissed' }),
      );
      const isUnconfirmed = shown.ok && mayHaveGoneOut(shown.value.sendError);
      if (dismissed.ok) void this.notifyResolution(dismissed.value, 'dismissed', { isUnconfirmed });
      return dismissed;
    });
  }

  withdraw(id: ActionCardId, workspaceId: WorkspaceId, seen?: string): Promise<EditedCard> {
    return withdrawCard(this.context, { id, workspaceId }, seen);
  }

  /** What the user has changed on the open cards. */
  listUserChanges() {
    return this.context.userChanges
      .list()
      .filter(({ fields }) => fields.length > 0)
      .map(({ id, fields, changedAt, files }) => {
        const paths = new Set(files.map(({ path }) => quoteName(path)));
        return { id, changedAt, fields: fields.map((field) => withFiles(field, [...paths])) };
      });
  }

  /** For a chat that the user deletes. Its drafts are withdrawn first, for a backend that keeps its cards. */
  async deleteOfSession(workspaceId: WorkspaceId, sessionId: string): Promise<void> {
    const { backend, userChanges } = this.context;
    const open = await backend.list(workspaceId, OPEN_STATUSES);
    for (const card of open.ok ? open.value : []) {
      if (card.sessionId !== sessionId) continue;
      await backend.postStatus(card, { status: 'dismissed' });
      userChanges.forget(card.id);
    }
    const deleted = await backend.deleteOfSession(workspaceId, sessionId);
    if (!deleted.ok) warn('the cards of a deleted session are kept', { sessionId, ...deleted.error });
  }

  async cancelAwaitedReply(
    id: ActionCardId,
    workspaceId: WorkspaceId,
  ): Promise<Result<{ canceled: boolean }, 'backend_failed'>> {
    const answer = await this.context.backend.cancelAwait({ id, workspaceId });
    if (answer.ok) return answer;
    warn('cancelAwaitedReply fetch failed', { id, ...answer.error });
    return err('backend_failed');
  }

  /** Never rejects. */
  ensureReconciled(workspaceId: WorkspaceId): Promise<void> {
    return this.repairPass.ensure(workspaceId);
  }

  /** Tells the sessions of the sends that the last run could not tell them of. Never rejects. */
  tellOfSends(): Promise<void> {
    return this.repairPass.recordEndings();
  }

  resolveAwaitingAuth(workspaceId: WorkspaceId): Promise<boolean> {
    return resolveAwaitingAuth(this.context, workspaceId);
  }

  /** As the user knows it, if the backend can say. */
  private async nameAccount({ workspaceId, accountSlug }: ActionCard): Promise<string | null> {
    if (!accountSlug) return null;
    const { accounts } = this.context.buildCreateContext(workspaceId);
    const account = await accounts.get(accountSlug).catch(() => null);
    return account?.displayName ?? accountSlug;
  }

  /** The card has reached its end on the backend, so a failure here must not fail the operation. */
  private async notifyResolution(
    card: ActionCard,
    resolution: ResolutionNotice['resolution'],
    { awaitedReply, callId, isUnconfirmed }: RecordedSend & Pick<ResolutionNotice, 'isUnconfirmed'> = {},
  ): Promise<void> {
    const { id, sessionId, kind, presentation, accountSlug } = card;
    const awaitedReplyNote =
      awaitedReply && renderAwaitedReplyAgentNote(awaitedReply, isOfferedByBackend('replyDetection'));
    const { endings, userChanges } = this.context;
    // The offers to two clients can have one name.
    const folderOf = (file: AttachmentRef) =>
      folderLabel(userChanges.sourceOf(id, file.id)?.path ?? '', homedir());
    const files = userChanges.nameFiles(card).map((file) => quoteName(file));
    const changedByUser = userChanges.fieldsOf(id).map((field) => {
      if (field === 'accountSlug') return `account to ${accountSlug}`;
      return withFiles(field, files);
    });
    try {
      await this.deps.dispatchActionCardResolution?.({
        sessionId,
        cardId: id,
        actionKind: kind,
        resolution,
        wakesAgent: resolution === 'executed',
        title: presentation.title,
        ...(isUnconfirmed && { isUnconfirmed }),
        ...(changedByUser.length > 0 && { changedByUser }),
        ...(callId && { callId }),
        sentAt: endings.get(id)?.endedAt,
        ...(awaitedReplyNote && { awaitedReplyNote }),
        content: describeSent(card, await this.nameAccount(card), folderOf),
        ...(awaitedReply?.status === 'armed' && { replyAwaitedUntil: Date.parse(awaitedReply.deadlineAt) }),
      });
    } catch (error) {
      warn('dispatchActionCardResolution threw — non-fatal', {
        id,
        resolution,
        message: toErrorMessage(error),
      });
    }
    // Not before: after a quit, the next run has to tell the session.
    endings.forget(id);
    userChanges.forget(id);
  }
}
