import { isFinishedTask, type TodoTask } from '@ostral/core/tasks/task';
import { useShallow } from 'zustand/react/shallow';
import { useSessionMetaMap } from '../../stores/session/session-hooks';
import { useSessionStore } from '../../stores/session/session-state';
import { CollapsibleSection } from '../../ui/collapsible-section';
import { useNow } from '../../ui/use-now';
import { useActionCardHandlers } from '../card-handlers';
import { useShownCards } from '../use-session-action-cards';
import { buildTaskAttentionItems } from './attention-items';
import { buildActionCardReviewItems } from './card-items';
import { ReviewGroupCard } from './review-group-card';
import { groupReviewItems } from './review-groups';
import { type TaskAttentionReviewItem, tasksBySession } from './review-item';
import { ReviewQueueNavigator } from './review-queue-navigator';
import { useStepper } from './use-stepper';

/**
 * A finished task waits for nothing, and an answer would set its agent to work again. Selects the two lists alone, so
 * that a task's streamed text does not redraw the queue.
 */
function useTaskAttentionItems(tasks: readonly TodoTask[]): TaskAttentionReviewItem[] {
  const linked = [...tasksBySession(tasks)].filter(([, task]) => !isFinishedTask(task));
  const prompts = useSessionStore(
    useShallow(({ sessions }) => linked.map(([id]) => sessions.get(id)?.pendingUserActionRequests)),
  );
  const authRequests = useSessionStore(
    useShallow(({ sessions }) => linked.map(([id]) => sessions.get(id)?.runtime.pendingAuthRequests)),
  );
  return linked.flatMap(([id, task], index) =>
    buildTaskAttentionItems(task, id, prompts[index], authRequests[index]),
  );
}

/** Everything in the workspace that waits for the user, one task at a time. Absent when nothing does. */
export function ReviewQueueSection({
  workspaceId,
  tasks,
}: {
  workspaceId: string;
  tasks: readonly TodoTask[];
}) {
  const handlers = useActionCardHandlers(workspaceId);
  const chats = useSessionMetaMap();
  // What an archived chat has drafted is in no list, but a task's waits until it is sent or dismissed.
  const cardItems = buildActionCardReviewItems(useShownCards(), tasks, useNow()).filter(
    ({ task, sessionId }) => task || !chats.get(sessionId ?? '')?.isArchived,
  );
  const attentionItems = useTaskAttentionItems(tasks);
  const { active, ...steps } = useStepper(groupReviewItems([...cardItems, ...attentionItems]));
  if (!active) return null;
  return (
    <CollapsibleSection
      label="Needs review"
      count={steps.count}
      trailing={<ReviewQueueNavigator noun="task needing review" {...steps} />}
    >
      <ReviewGroupCard key={active.id} group={active} handlers={handlers} />
    </CollapsibleSection>
  );
}
