/*
 * Turns a tool call that reports a work result into a card in the transcript. The parse step
 * yields the artifact or null, and the view adds the session id from the slot context, so that
 * file actions are bound to that session before the general card receives them.
 */
import { parseWorkResultToolCall, type WorkResultArtifact } from '@ostral/core/work-results/work-result';
import { usePlatformActionsContext } from '../../../platform/platform-actions';
import { withSessionFileActions } from '../../session-file-actions';
import { useTranscriptSlotContext } from '../../transcript/transcript-slot-context';
import { defineToolCard } from '../tool-card';
import { WorkResultCard } from './work-result-card';

/** A work result whose path may be relative to the session's folder. */
export function SessionWorkResultCard({
  artifact,
  sessionId,
}: {
  artifact: WorkResultArtifact;
  /**
   * Without an id the window's own actions go to the card as they are.
   */
  sessionId?: string;
}) {
  const actions = usePlatformActionsContext();
  return (
    <WorkResultCard
      artifact={artifact}
      actions={sessionId ? withSessionFileActions(actions, sessionId) : actions}
    />
  );
}

function WorkResultCall({ data }: { data: WorkResultArtifact }) {
  return <SessionWorkResultCard artifact={data} sessionId={useTranscriptSlotContext().sessionId} />;
}

export const workResultToolCard = defineToolCard({
  kind: 'work-result',
  primitive: 'component-invocation',
  // A refused call keeps its row, which says why.
  parse: ({ toolUse, result }) =>
    result?.is_error ? null : parseWorkResultToolCall(toolUse.name, toolUse.input),
  View: WorkResultCall,
});
