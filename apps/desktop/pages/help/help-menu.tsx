/*
 * Shows the help button with its menu, and the dialog in which the user describes a problem.
 * Choosing an item records the current session and opens the dialog with that purpose's wording.
 * Sending closes the dialog, hands the report to the parent and, for a live chat, opens the chat
 * once the report is stored. Apart from that, the button wiggles when the error count of the
 * session on screen grows.
 */
import { Bug, CircleHelp, MessagesSquare } from 'lucide-react';
import { memo, useEffect, useReducer, useRef } from 'react';
import { cn } from '../ui/cn';
import { DropdownItem, DropdownMenu, DropdownPanel, DropdownTrigger } from '../ui/dropdown-menu';
import { TitlebarIconButton } from '../ui/icon-button';
import { type DialogPurpose, helpMenuReducer, INITIAL_HELP_MENU_STATE } from './help-menu-reducer';
import { ReportDialog } from './report-dialog';

/**
 * Keyed by purpose and spread into the dialog. Only the live chat sets its own `sendLabel`; for a
 * bug report the prop is absent.
 */
const WORDING = {
  'bug-report': {
    title: 'Tell us what went wrong',
    explanation:
      'Submitting a bug report also uploads this session so we can investigate what happened and help debug it.',
  },
  'live-chat': {
    title: 'Share context first',
    explanation:
      'Submitting a bug report first uploads this session so a human can help with the relevant context.',
    sendLabel: 'Send report and open chat',
  },
};

interface HelpMenuProps {
  sessionId: string;
  isLoading?: boolean;
  /** The button wiggles whenever this grows. Absent until the transcript is there, as its errors are old ones. */
  errorCount?: number;
  /** Absent where there is no live chat. */
  onOpenLiveChat?: () => void;
  /** Answers whether the report was stored. It tells the user about a failure itself. */
  onSubmitBugReport: (report: { sessionId: string; description: string }) => Promise<boolean>;
}

export const HelpMenu = memo(function HelpMenu({
  sessionId,
  isLoading = false,
  errorCount,
  onOpenLiveChat,
  onSubmitBugReport,
}: HelpMenuProps) {
  const [state, dispatch] = useReducer(helpMenuReducer, INITIAL_HELP_MENU_STATE);

  // What the effect saw last. It is a ref because updating it must not cause another render.
  const seen = useRef({ sessionId, errorCount });
  useEffect(() => {
    const before = seen.current;
    // Stored before the comparison, so each change becomes the next baseline. From undefined to 4
    // nothing happens, and from 4 to 5 the button wiggles. Moving from a session with 3 errors to
    // one with 5 only clears a running wiggle.
    seen.current = { sessionId, errorCount };
    if (sessionId !== before.sessionId) dispatch({ type: 'wiggle-cleared' });
    else if (errorCount !== undefined && before.errorCount !== undefined && errorCount > before.errorCount)
      dispatch({ type: 'error-count-increased' });
  }, [sessionId, errorCount]);

  // The chat may change under the open dialog, which is about the one that it was opened in.
  const reportedId = useRef(sessionId);
  // The live chat passes a ready sentence as the description, which the user can edit. A bug
  // report passes none, and the reducer then starts with empty text.
  function openDialog(purpose: DialogPurpose, description?: string): void {
    reportedId.current = sessionId;
    dispatch({ type: 'dialog-opened', purpose, description });
  }

  async function send(): Promise<void> {
    // Closes the dialog at once, without waiting for the upload. The reset does not reach the
    // `state` used below: this call keeps the values of the render it was created in, so the
    // description and the purpose are still the submitted ones, also after the await.
    dispatch({ type: 'submit-succeeded' });
    const isStored = await onSubmitBugReport({
      sessionId: reportedId.current,
      description: state.description.trim(),
    });
    // The chat waits for the stored report, so that a human finds the context there. If storing
    // failed, no chat opens.
    if (isStored && state.dialogPurpose === 'live-chat') onOpenLiveChat?.();
  }

  // A new key makes React mount a fresh span, and that restarts the CSS animation. The class alone
  // would not, as it stays the same when errors follow closely. When the animation ends, the
  // wiggle is cleared.
  const icon = (
    <span
      key={state.wiggleKey}
      className={cn('flex', state.isWiggling && 'animate-wiggle text-accent')}
      onAnimationEnd={() => dispatch({ type: 'wiggle-cleared' })}
    >
      <CircleHelp />
    </span>
  );

  return (
    <>
      <DropdownMenu onOpenChange={() => dispatch({ type: 'wiggle-cleared' })}>
        <DropdownTrigger asChild>
          <TitlebarIconButton tooltip="Report an issue" disabled={isLoading} icon={icon} />
        </DropdownTrigger>
        <DropdownPanel align="end" sideOffset={8}>
          <DropdownItem onSelect={() => openDialog('bug-report')}>
            <Bug />
            Report a bug
          </DropdownItem>
          {onOpenLiveChat && (
            <DropdownItem onSelect={() => openDialog('live-chat', 'I need live chat support with a human.')}>
              <MessagesSquare />
              Live chat with a human
            </DropdownItem>
          )}
        </DropdownPanel>
      </DropdownMenu>
      <ReportDialog
        {...WORDING[state.dialogPurpose]}
        open={state.dialogOpen}
        text={state.description}
        onTextChange={(description) => dispatch({ type: 'description-changed', description })}
        onSend={send}
        onClose={() => dispatch({ type: 'dialog-open-changed', open: false })}
      />
    </>
  );
});
