/*
 * Shows the control that answers one prompt of a task's session, chosen by the prompt's type.
 * Sign-in requests take their own row, which is given the session and workspace directly. For the
 * others, the session store's methods are bound to this session and prompt, and the resulting
 * callbacks are handed to the matching card, chip or panel.
 */
import { AskUserQuestionPanel } from '../../composer/questions/ask-user-question-panel';
import { BrowserActionChip } from '../../composer/structured/browser-action-chip';
import { BrowserWaitCard } from '../../composer/structured/browser-wait-card';
import { InlineQuestionChip } from '../../composer/structured/inline-question-chip';
import { PermissionRequestCard } from '../../composer/structured/permission-request-card';
import { buildStructuredInputHandlers } from '../../composer/structured/submit-user-action-response';
import { AuthRequestRow } from '../../sources/auth-request/auth-request-row';
import { sessionStore } from '../../stores/session/session-store';
import type { TaskAttentionReviewItem } from './review-item';

export function TaskAttentionItemView({
  item,
  startsCollapsed,
}: {
  item: TaskAttentionReviewItem;
  /**
   * Affects just the question that has a source; the other views ignore it.
   */
  startsCollapsed?: boolean;
}) {
  const { attentionItem: prompt, sessionId, task } = item;
  // This has to return first: it narrows the prompt to the pending user actions, which the
  // handlers below and the switch work on.
  if (prompt.type === 'auth')
    return <AuthRequestRow request={prompt.request} sessionId={sessionId} workspaceId={task.workspaceId} />;

  const { onResponse, onBrowserWaitContinue, onBrowserWaitOpenChrome, onRefuse } =
    buildStructuredInputHandlers(sessionId, prompt, {
      onRespondToUserInput: sessionStore.respondToUserInput,
      onRespondToPermissionRequest: sessionStore.respondToPermissionRequest,
      onContinueBrowserWaitForUser: sessionStore.continueBrowserWaitForUser,
      onOpenBrowserWaitChromeTab: sessionStore.openBrowserWaitChromeTab,
    });
  // The browser chip and the browser wait card take the same three callbacks, so they are bundled
  // once and spread into both.
  const browser = { onContinue: onBrowserWaitContinue, onOpenChrome: onBrowserWaitOpenChrome, onRefuse };
  switch (prompt.type) {
    case 'ask_user_question':
      // A question with a source gets the chip, which can be collapsed and refused. One without
      // gets the panel, which is passed no way to refuse.
      return prompt.source ? (
        <InlineQuestionChip
          prompt={prompt}
          defaultExpanded={!startsCollapsed}
          onResponse={onResponse}
          onRefuse={onRefuse}
        />
      ) : (
        <AskUserQuestionPanel request={prompt.request} onResponse={onResponse} />
      );
    case 'permission_request':
      return <PermissionRequestCard request={prompt.request} onResponse={onResponse} />;
    case 'task_browser_action_request':
      return <BrowserActionChip prompt={prompt} {...browser} />;
    case 'browser_wait_for_user':
      return (
        <BrowserWaitCard
          reason={prompt.reason}
          screenshot={prompt.screenshot}
          screenshotSize="compact"
          refusal="Stop"
          {...browser}
        />
      );
  }
}
