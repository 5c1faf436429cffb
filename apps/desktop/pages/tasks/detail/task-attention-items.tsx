import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { textOf } from '@ostral/core/json/loose-values';
import type { TodoTask } from '@ostral/core/tasks/task';
import { useMemo } from 'react';
import { useActionCardHandlers } from '../../action-cards/card-handlers';
import { InlineActionCard } from '../../action-cards/inline-action-card';
import { buildTaskAttentionItems } from '../../action-cards/review-queue/attention-items';
import { TaskAttentionItemView } from '../../action-cards/review-queue/task-attention-item-view';
import { useSessionActionCards } from '../../action-cards/use-session-action-cards';
import { AnsweredQuestions } from '../../chat/cards/ask-user-question-card';
import { useDataStore } from '../../stores/data/data-state';
import type { ClientSession } from '../../stores/session/reducer/client-session';
import { collectResolvedAttentionItems } from './task-thread';

function SubmittedActionCardRow({ card: { id, kind, params, presentation } }: { card: ActionCard }) {
  const recipient = presentation.targetLabel;
  const preview = presentation.subject || textOf(params.body ?? params.text ?? params.message).trim();
  return (
    <div
      title={preview}
      data-attention-kind="submitted-action-card"
      data-action-card-id={id}
      className="flex h-8 items-center gap-3 rounded-xl bg-foreground/3 px-3"
    >
      <span className="w-20 shrink-0 truncate font-medium text-2xs text-muted-foreground uppercase tracking-wide">
        {kind.replaceAll('_', ' ')}
      </span>
      <span className="min-w-0 flex-1 truncate">{preview || recipient || 'Sent'}</span>
      {preview && recipient && (
        <span className="max-w-2/5 truncate rounded-md bg-card px-2 py-0.5 text-xs shadow-minimal">
          {recipient}
        </span>
      )}
    </div>
  );
}

/** What the task's session waits for, and what the user has settled since they last wrote. */
export function TaskAttentionItems({ task, session }: { task: TodoTask; session: ClientSession }) {
  const { id, entries, pendingUserActionRequests, runtime } = session;
  const handlers = useActionCardHandlers(task.workspaceId);
  const cards = useDataStore((state) => state.actionCards);
  const pendingCards = useSessionActionCards(id);
  const resolved = useMemo(() => collectResolvedAttentionItems(entries, cards), [entries, cards]);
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
        'card' in item ? (
          <SubmittedActionCardRow key={key} {...item} />
        ) : (
          <AnsweredQuestions key={key} {...item} />
        ),
      )}
    </div>
  );
}
