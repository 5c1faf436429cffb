/*
 * Picks the full form for what the agent is waiting on and connects it to the matching handlers.
 * The type tag of the state narrows its data, so each form receives the shape it expects. Nothing
 * is kept here: answers go straight up through the handlers.
 */
import { AskUserQuestionPanel } from '../questions/ask-user-question-panel';
import { BrowserWaitCard } from './browser-wait-card';
import { PermissionRequestCard } from './permission-request-card';
import type { StructuredInputState } from './structured-input';
import type { StructuredInputHandlers } from './submit-user-action-response';

export interface StructuredInputViewProps extends StructuredInputHandlers {
  state: StructuredInputState;
  unstyled?: boolean;
}

export function StructuredInputView({
  state,
  unstyled,
  onResponse,
  onBrowserWaitContinue,
  onBrowserWaitOpenChrome,
  onRefuse,
}: StructuredInputViewProps) {
  // There is no default branch, so a new member of StructuredInputState needs its own case or
  // nothing is returned for it.
  switch (state.type) {
    case 'ask_user_question':
      return <AskUserQuestionPanel request={state.data} unstyled={unstyled} onResponse={onResponse} />;
    case 'permission_request':
      return <PermissionRequestCard request={state.data} unstyled={unstyled} onResponse={onResponse} />;
    case 'browser_wait_for_user':
      // The wait's data is spread into props, while its answers go through handlers of their own
      // and not through onResponse.
      return (
        <BrowserWaitCard
          {...state.data}
          unstyled={unstyled}
          onContinue={onBrowserWaitContinue}
          onOpenChrome={onBrowserWaitOpenChrome}
          refusal="Stop"
          onRefuse={onRefuse}
        />
      );
  }
}
