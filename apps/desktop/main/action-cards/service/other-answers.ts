import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { repliedMessageId } from '@ostral/action-cards-core/params/email-destination';
import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import type { WorkspaceId } from '@ostral/ids/kinds';
import type { CardBackend } from './card-backend';

/** A card that answers a mail, as far as other answers to that need it. */
interface Answer extends Pick<ActionCard, 'id' | 'kind' | 'status' | 'sessionId'> {
  messageId: string | null;
  /** While it is unsent, when it was last changed. */
  sentAt: number;
}

function toAnswer({ id, kind, status, sessionId, params, ...card }: ActionCard): Answer {
  const sentAt = Number(card.sentAt ?? card.latestEventCreatedAt);
  return { id, kind, status, sessionId, messageId: repliedMessageId(params), sentAt };
}

/** The answers that other cards give to the same mail. None is known while the backend cannot be asked. */
export class OtherAnswers {
  /** Kept, since nothing changes a sent card, and to read them all takes the backend seconds after a year of mails. */
  private readonly sent = new Map<WorkspaceId, Promise<Answer[]>>();

  constructor(private readonly backend: CardBackend) {}

  noteWritten(card: ActionCard): void {
    if (card.status === 'executed')
      void this.sent.get(card.workspaceId)?.then((known) => known.push(toAnswer(card)));
  }

  /** But for dismissed ones. */
  async list({ id, workspaceId, kind, params }: ActionCard): Promise<Answer[]> {
    const messageId = repliedMessageId(params);
    if (!messageId) return [];
    const open = await this.backend.list(workspaceId, OPEN_STATUSES);
    const answers = [...(open.ok ? open.value.map(toAnswer) : []), ...(await this.listSent(workspaceId))];
    return [...new Map(answers.map((answer) => [answer.id, answer])).values()].filter(
      (other) => other.id !== id && other.kind === kind && other.messageId === messageId,
    );
  }

  /**
   * When the user sent another answer, the latest if there are several. One that the same chat drafted after that, as to
   * remind somebody or to send what was forgotten, is meant as a second one.
   */
  async findSent(card: ActionCard): Promise<number | undefined> {
    const { sessionId, createdAt } = card;
    return (await this.list(card))
      .filter(({ status }) => status === 'executed' || status === 'executing')
      .filter((other) => !sessionId || other.sessionId !== sessionId || other.sentAt > Number(createdAt))
      .map(({ sentAt }) => sentAt)
      .sort((a, b) => b - a)[0];
  }

  private listSent(workspaceId: WorkspaceId): Promise<Answer[]> {
    const known = this.sent.get(workspaceId);
    if (known) return known;
    const reading = this.backend.list(workspaceId, ['executed']).then((listed) => {
      if (listed.ok) return listed.value.map(toAnswer);
      this.sent.delete(workspaceId);
      return [];
    });
    this.sent.set(workspaceId, reading);
    return reading;
  }
}
