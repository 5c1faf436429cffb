/*
 * Renders, in one column, what a task's session asks of the user, followed by what has been
 * settled. Open requests come from the session's runtime and pending cards from a hook, while
 * settled items are worked out from the transcript entries. Settled items are either sent cards,
 * shown as a one-line row that opens to the sent text, or answered questions.
 */
import { markdownPreview } from '@ostral/core/markdown/markdown-preview';
import type { TodoTask } from '@ostral/core/tasks/task';
import { useMemo } from 'react';
import { useActionCardHandlers } from '../../action-cards/card-handlers';
import { InlineActionCard } from '../../action-cards/inline-action-card';
import { buildTaskAttentionItems } from '../../action-cards/review-queue/attention-items';
import { TaskAttentionItemView } from '../../action-cards/review-queue/task-attention-item-view';
import { useSessionActionCards } from '../../action-cards/use-session-action-cards';
import { AnsweredQuestions } from '../../chat/cards/ask-user-question-card';
import { type SentCardEntry, SentTextDetails } from '../../chat/system/sent-text-details';
import type { ClientSession } from '../../stores/session/reducer/client-session';
import { collectResolvedAttentionItems } from './task-thread';

/**
 * The row prefers a preview of the message, then the title, then "Sent". The title gets its own
 * chip only beside a message, so it is not shown twice: with an empty message and the title
 * "Offer", "Offer" stands once, in the middle. An action kind such as "gmail_send" is labelled
 * "gmail send", which the styling sets in capitals.
 */
function SubmittedActionCardRow({ entry }: { entry: SentCardEntry }) {
  const { action_card_id, action_kind, title, message } = entry;
  return (
    <SentTextDetails entry={entry}>
      <div
        title={message}
        data-attention-kind="submitted-action-card"
        data-action-card-id={action_card_id}
        className="flex h-8 min-w-0 flex-1 items-center gap-3 rounded-xl bg-foreground/3 px-3 text-foreground"
      >
        <span className="w-20 shrink-0 truncate font-medium text-2xs text-muted-foreground uppercase tracking-wide">
          {action_kind.replaceAll('_', ' ')}
        </span>
        <span className="min-w-0 flex-1 truncate">{markdownPreview(message) || title || 'Sent'}</span>
        {message && title && (
          <span className="max-w-2/5 truncate rounded-md bg-card px-2 py-0.5 text-xs shadow-minimal">
            {title}
          </span>
        )}
      </div>
    </SentTextDetails>
  );
}

/** What the task's session waits for, and what the user has settled since they last wrote. */
export function TaskAttentionItems({ task, session }: { task: TodoTask; session: ClientSession }) {
  const { id, entries, pendingUserActionRequests, runtime } = session;
  const handlers = useActionCardHandlers(task.workspaceId);
  const pendingCards = useSessionActionCards(id);
  // Collecting reads the transcript, so it is repeated only when the entries array is replaced,
  // not on each runtime change.
  const resolved = useMemo(() => collectResolvedAttentionItems(entries), [entries]);
  // With nothing in any of the three lists the column is empty and hides itself, so it takes no
  // gap in the parent's layout. The presence of "sent" tells a sent card from answered questions.
  return (
    <div className="flex flex-col gap-2 empty:hidden">
      {buildTaskAttentionItems(task, id, pendingUserActionRequests, runtime.pendingAuthRequests).map(
        (item) => (
          <TaskAttentionItemView key={item.id} item={item} startsCollapsed />
        ),
      )}
      {pendingCards.map((card) => (
        <div key={card.id} data-attention-kind="action-card" data-action-card-id={card.id}>
          <InlineActionCard card={card} handlers={handlers} />
        </div>
      ))}
      {resolved.map(({ key, ...item }) =>
        'sent' in item ? (
          <SubmittedActionCardRow key={key} entry={item.sent} />
        ) : (
          <AnsweredQuestions key={key} {...item} />
        ),
      )}
    </div>
  );
}
