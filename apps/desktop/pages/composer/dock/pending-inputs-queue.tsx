/*
 * Lists the messages that are not yet with the agent and lets the user send or delete the queued
 * ones. Both buttons go through one helper, which runs the command on the session and turns a
 * failure into a report and a toast. A deletion hands back the message's files, which Undo puts
 * into the draft together with its text. The rows come from the props, so a row goes only when the
 * session's queue has changed.
 */
import type { PendingInput } from '@ostral/core/sessions/pending-input';
import { countOf } from '@ostral/core/text/count-of';
import { ChevronDown, CornerDownRight, Trash2 } from 'lucide-react';
import { AnimatePresence, motion, useReducedMotion } from 'motion/react';
import { type ReactNode, useState } from 'react';
import { hasTextSelection } from '../../keyboard/typing';
import type { WaitingMessage } from '../../stores/session/session-drafts';
import { runCommand } from '../../stores/session/session-lifecycle';
import { sessionStore } from '../../stores/session/session-store';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { appToast } from '../../ui/app-toast';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';
import { Spinner } from '../../ui/spinner';
import { WithTooltip } from '../../ui/tooltip';

const VISIBLE_COUNT = 3;
const ROW =
  'flex min-h-10 w-full items-center gap-2 border-foreground/6 border-t px-4 text-muted-foreground text-xs first:border-t-0';
/**
 * Entering has its own timing; leaving and moving up use the shorter one at the end. The layout
 * value limits the animation to the position, so text is not stretched when a neighbour grows or
 * goes.
 */
const ROW_MOTION = {
  initial: { opacity: 0, y: 2 },
  animate: { opacity: 1, y: 0, transition: { duration: 0.16, ease: [0.22, 1, 0.36, 1] } },
  exit: { opacity: 0, y: -2 },
  transition: { duration: 0.12, ease: [0.645, 0.045, 0.355, 1] },
  layout: 'position',
} as const;

/**
 * The keys are the command types themselves, so one argument picks both the command to run and the
 * words for its failure.
 */
const FAILURES = {
  pendingInputPromoteNow: {
    report: 'Failed to prioritize queued message',
    errorType: 'queue_prioritize_failed',
    toast: 'Failed to send queued message now',
  },
  pendingInputDelete: {
    report: 'Failed to delete queued message',
    errorType: 'queue_delete_failed',
    toast: 'Failed to delete queued message',
  },
};

/**
 * Cuts the text to two lines until it is pressed. A click from the keyboard has a detail of 0, so
 * Enter and Space fold and unfold even while text is selected.
 */
function MessageSummary({ text, note }: { text: string; note: ReactNode }) {
  const [isExpanded, setExpanded] = useState(false);
  return (
    <div className="min-w-0 flex-1">
      <button
        type="button"
        aria-expanded={isExpanded}
        className="focus-ring block w-full select-text rounded-sm text-start"
        // A message is corrected by copying it. The pointer that has just selected it does not fold it up.
        onClick={({ detail }) => (detail > 0 && hasTextSelection(null)) || setExpanded(!isExpanded)}
      >
        <span
          dir="auto"
          className={cn('wrap-anywhere whitespace-pre-line', isExpanded ? 'block' : 'line-clamp-2')}
        >
          {text || '(empty message)'}
        </span>
      </button>
      {note && <p className="text-2xs">{note}</p>}
    </div>
  );
}

/** The messages that are not sent yet, because a large document is still being read. */
export function WaitingMessages({ messages }: { messages: readonly WaitingMessage[] }) {
  return messages.map(({ message }, index) => (
    <div key={index} className={cn(ROW, 'py-1.5')}>
      <Spinner className="size-3.5" />
      <MessageSummary text={message} note="Reading attachments…" />
    </div>
  ));
}

interface SessionPendingInputsQueueProps {
  sessionId: string;
  pendingInputs: readonly PendingInput[];
  chrome?: 'card' | 'rail-row';
  className?: string;
}

/** The messages that wait for the running turn to end, or for the user after a stop. */
export function SessionPendingInputsQueue({
  sessionId,
  pendingInputs,
  chrome = 'card',
  className,
}: SessionPendingInputsQueueProps) {
  // When expanded, the slice below gets an undefined end and returns the whole list.
  const [isExpanded, setExpanded] = useState(false);
  // Undefined spreads to no props at all, so with reduced motion the rows come and go at once. The
  // hook has to run before the early return, as hooks may not depend on a condition.
  const rowMotion = useReducedMotion() ? undefined : ROW_MOTION;
  if (pendingInputs.length === 0) return null;
  // Five messages leave 2, shown as "View 2 more"; three or fewer give 0 or less and no button. It
  // counts from the full list and not from the rows shown, so the button stays to fold an expanded
  // list.
  const hiddenCount = pendingInputs.length - VISIBLE_COUNT;

  // Answers with the command's result, or with null once a failure has been reported and shown.
  // Callers need no catch of their own, but those that use the result have to check for null.
  async function send(type: keyof typeof FAILURES, pendingInputId: string) {
    try {
      return await runCommand(sessionId, { type, pendingInputId });
    } catch (error) {
      const { report, errorType, toast } = FAILURES[type];
      rendererErrorReporter.reportError(report, error, { 'error.type': errorType });
      appToast.error(toast);
      return null;
    }
  }

  /** At once, as the turn may end before a second press. Undo does not queue it again, but lets the user correct it. */
  async function remove({ id, content, storedAttachments = [] }: PendingInput): Promise<void> {
    const files = await send('pendingInputDelete', id);
    // Null means that the deletion failed, so there is nothing to undo. A message without files
    // gives an empty array, which passes, and still gets its Undo.
    if (!files) return;
    // Uses the files that the deletion returned, not the attachments listed on the queued message.
    const undo = () => sessionStore.returnToDraft(sessionId, content, files);
    // Three attachments with two files returned bring up the warning; with all of them back the
    // description is false.
    appToast('Message deleted', {
      description: files.length < storedAttachments.length && 'Undo cannot bring back all of its files',
      action: { label: 'Undo', onClick: undo },
    });
  }

  // Leaving rows are taken out of the layout at once, so those below can move up while they fade.
  // Only the card scrolls by itself; as a rail row the panel leaves its height to the stack around
  // it.
  return (
    <div
      data-pending-inputs-panel
      data-pending-inputs-panel-chrome={chrome}
      className={cn(
        'relative',
        chrome === 'card' && 'input-container max-h-[40vh] overflow-y-auto',
        className,
      )}
    >
      <AnimatePresence initial={false} mode="popLayout">
        {pendingInputs.slice(0, isExpanded ? undefined : VISIBLE_COUNT).map((input) => {
          // Missing attachments count as 0. With neither attachments nor a hold the note is an
          // empty string, and the summary leaves its line out. Held or not, the button runs the
          // same command; only its label and tooltip differ.
          const { id, content, isHeld, storedAttachments: { length: attachmentCount } = [] } = input;
          return (
            <motion.div key={id} className={cn(ROW, 'py-1.5 pr-2.5')} {...rowMotion}>
              <CornerDownRight className="size-3.5 shrink-0" />
              <MessageSummary
                text={content}
                note={[
                  attachmentCount > 0 && countOf(attachmentCount, 'attachment'),
                  isHeld && 'Waits until you press Send',
                ]
                  .filter(Boolean)
                  .join(' · ')}
              />
              <WithTooltip content={isHeld ? 'Send in its turn' : 'Steer now'}>
                <Button variant="ghost" size="xs" onClick={() => void send('pendingInputPromoteNow', id)}>
                  <CornerDownRight className="size-3.5" />
                  {isHeld ? 'Send' : 'Steer'}
                </Button>
              </WithTooltip>
              <IconButton size="sm" label="Delete" onClick={() => void remove(input)}>
                <Trash2 />
              </IconButton>
            </motion.div>
          );
        })}
      </AnimatePresence>
      {hiddenCount > 0 && (
        <button
          type="button"
          title={isExpanded ? 'View less' : 'View more'}
          aria-label={isExpanded ? 'View fewer queued messages' : 'View more queued messages'}
          className={cn(ROW, 'focus-ring ring-inset hover:text-foreground')}
          onClick={() => setExpanded(!isExpanded)}
        >
          <ChevronDown className={cn('size-3.5 transition-transform', isExpanded && 'rotate-180')} />
          {isExpanded ? 'View less' : `View ${hiddenCount} more`}
        </button>
      )}
    </div>
  );
}
