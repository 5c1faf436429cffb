/*
 * Shows a session's durable request as a compact chip: a question gets the question chip and what
 * is left gets the browser chip. Both share one placement and the same refusal handler, and differ
 * in how they are answered.
 */
import type { DurablePendingUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import { BrowserActionChip } from './browser-action-chip';
import { InlineQuestionChip } from './inline-question-chip';
import type { StructuredInputHandlers } from './submit-user-action-response';

/**
 * Turns pointer events back on for the chip itself, which matters wherever an ancestor has
 * switched them off.
 */
const PLACE = 'pointer-events-auto ml-auto w-full max-w-2xl';

export function TaskRequestChip({
  request,
  onResponse,
  onBrowserWaitContinue,
  onBrowserWaitOpenChrome,
  onRefuse,
}: StructuredInputHandlers & { request: DurablePendingUserActionRequest }) {
  // This check narrows the request for both returns, so a further durable type would reach the
  // browser chip unless it gets a branch before it.
  if (request.type === 'ask_user_question')
    return (
      <InlineQuestionChip prompt={request} className={PLACE} onResponse={onResponse} onRefuse={onRefuse} />
    );
  return (
    <BrowserActionChip
      prompt={request}
      className={PLACE}
      onContinue={onBrowserWaitContinue}
      onOpenChrome={onBrowserWaitOpenChrome}
      onRefuse={onRefuse}
    />
  );
}
