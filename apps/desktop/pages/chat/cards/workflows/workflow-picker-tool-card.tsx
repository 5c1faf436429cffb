/*
 * Shows workflow offers in the chat and sends the user's choice as a message. Cards come from a
 * tool call in the transcript or from the session's pending offer, and both ways end in one list
 * that resolves them against the installed skills. The pending offer gives way when the current
 * turn already holds a picker call, so that it is not drawn twice.
 */
import {
  matchesWorkflowCardsToolName,
  parsePresentWorkflowCardsInput,
  type WorkflowCard,
} from '@ostral/core/tools/workflow-cards';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { isUserMessage } from '@ostral/core/transcript/turns';
import { useMemo } from 'react';
import { useResource } from '../../../stores/data/data-hooks';
import { useSessionSelector } from '../../../stores/session/session-hooks';
import { useTranscriptSlotContext } from '../../transcript/transcript-slot-context';
import { defineToolCard } from '../tool-card';
import { resolveWorkflowCards } from './resolve-workflow-cards';
import { buildWorkflowPickMessage, pickedSkillSlugs } from './workflow-pick-message';
import { WorkflowPickerCard } from './workflow-picker-card';

function WorkflowPickerCards({ cards }: { cards: readonly WorkflowCard[] }) {
  const { onSendMessage } = useTranscriptSlotContext();
  const resolved = resolveWorkflowCards(cards, useResource('skills').data);
  // Happens also when each card names a workflow that is not installed; a labelled list without
  // items would be left otherwise.
  if (resolved.length === 0) return null;
  return (
    <ul
      aria-label="Suggested workflows"
      className="grid grid-cols-[repeat(auto-fit,minmax(11rem,1fr))] gap-x-2"
    >
      {resolved.map((card) => (
        <WorkflowPickerCard
          key={card.id}
          card={card}
          onPick={(action) =>
            onSendMessage?.(buildWorkflowPickMessage(card, action), pickedSkillSlugs(card, action))
          }
        />
      ))}
    </ul>
  );
}

export const workflowPickerToolCard = defineToolCard({
  kind: 'workflow-picker',
  primitive: 'component-invocation',
  // A call that has no result yet is accepted, so the picker need not wait for one.
  parse: ({ toolUse: { id, name, input }, result }) =>
    matchesWorkflowCardsToolName(name) && !result?.is_error
      ? parsePresentWorkflowCardsInput(input, id)
      : null,
  View: ({ data }) => <WorkflowPickerCards cards={data} />,
});

/**
 * Looks only past the last user message, so a picker of an earlier turn does not hide a new offer.
 * With no user message the index is -1 and the search starts at 0, over all entries.
 */
function isPickerShown(entries: readonly SessionEntry[]): boolean {
  return entries
    .slice(entries.findLastIndex(isUserMessage) + 1)
    .flatMap(blocksOf)
    .some((block) => block.type === 'tool_use' && workflowPickerToolCard.claims({ toolUse: block }));
}

/** The session's open offer, below a transcript that does not hold the call that made it. */
export function PendingWorkflowPicker() {
  const { sessionId } = useTranscriptSlotContext();
  const cards = useSessionSelector(sessionId, ({ runtime }) => runtime.pendingWorkflowPicker);
  const entries = useSessionSelector(sessionId, (session) => session.entries);
  // Entries that are not there count as an empty transcript, so the offer is shown.
  const unshown = useMemo(
    () => (cards && !isPickerShown(entries ?? []) ? cards : undefined),
    [cards, entries],
  );
  return unshown && <WorkflowPickerCards cards={unshown} />;
}
