/*
 * Gives a task one text field that either sends a message to its session or starts the task with
 * optional instructions. The text lives in the session store, under the session's id if there is
 * one and otherwise under the task's. Submitting empties that draft first and puts it back if the
 * send or start is not accepted. When a session appears while text stands under the task, an
 * effect moves the text to the session's draft.
 */
import type { TodoTask } from '@ostral/core/tasks/task';
import { countOf } from '@ostral/core/text/count-of';
import { ArrowUp, Play } from 'lucide-react';
import { type KeyboardEvent, type SyntheticEvent, useEffect, useState } from 'react';
import { useIsSendKey } from '../../composer/state/use-is-send-key';
import { EMPTY_DRAFT, useSessionStore } from '../../stores/session/session-state';
import { sessionStore } from '../../stores/session/session-store';
import { Button } from '../../ui/button';
import { ownsEscape } from '../../ui/owns-escape';
import { Spinner } from '../../ui/spinner';
import { taskActions } from '../actions/task-actions';
import { rowControl } from '../row/row-control';

interface TaskComposerProps {
  task: TodoTask;
  /** Absent when the task has no session, or its session was deleted. */
  sessionId?: string;
  onClose: () => void;
}

/** What is typed for a chat is its draft, also in the row of its task, and goes with the files on it. Until there is one, the task has a draft. */
export function TaskComposer({ task, sessionId, onClose }: TaskComposerProps) {
  const instruction = useSessionStore((state) => state.drafts.get(task.id)?.input ?? '');
  const { input, attachments } = useSessionStore((state) => state.drafts.get(sessionId ?? '')) ?? EMPTY_DRAFT;
  const text = sessionId ? input : instruction;
  const isSendKey = useIsSendKey();
  const [isStarting, setStarting] = useState(false);
  const message = text.trim();
  // Until the chats are listed, a task that has one looks as if it were deleted, and would be run again.
  const isWaitingForSession = useSessionStore(({ isHydrated }) => !isHydrated) && task.sessionId !== null;
  // A message to a session needs text, but a task may start without any: "  " trims to "", which
  // blocks sending yet still allows a start.
  const canSubmit = sessionId ? message !== '' : !isStarting && !isWaitingForSession;
  const placeholder =
    sessionId || isWaitingForSession ? 'Tell your agent something' : 'Add instructions or start';

  const draftId = sessionId ?? task.id;

  // The task's draft is emptied before its text is handed on. That makes the instruction blank, so
  // the next run of the effect returns early and the text is moved just once.
  useEffect(() => {
    if (!sessionId || !instruction) return;
    sessionStore.setInput(task.id, '');
    sessionStore.returnToDraft(sessionId, instruction);
  }, [task.id, sessionId, instruction]);

  async function start() {
    setStarting(true);
    // Reaching this with a session id on the task means that its chat is gone, so the task is
    // rerun. Blank text is passed as undefined, not as an empty instruction.
    const started = await taskActions[task.sessionId ? 'rerun' : 'start'](task.id, message || undefined);
    setStarting(false);
    return started;
  }

  async function submit(event: SyntheticEvent): Promise<void> {
    // Comes before the check, so that a send key pressed on a blank field adds no line break and
    // the form does not reload the page.
    event.preventDefault();
    if (!canSubmit) return;
    // Cleared before the wait, so a second key press finds nothing to send and text typed
    // meanwhile is not wiped by a late clearing.
    sessionStore.setInput(draftId, '');
    sessionStore.setAttachments(draftId);
    const isTaken = await (sessionId
      ? sessionStore.sendMessage(sessionId, message, { priority: 'now', attachments })
      : start());
    // These are the values from the render that submitted, with the text untrimmed as it was
    // typed. After a failed start they return to the task's draft, from which the effect above
    // moves the text on if a session has come up since.
    if (!isTaken) sessionStore.returnToDraft(draftId, text, attachments);
  }

  function handleKey(event: KeyboardEvent): void {
    // While an input method is composing, Enter confirms a candidate and Escape abandons it;
    // neither may send the message or close the row.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Escape') onClose();
    if (isSendKey(event)) void submit(event);
  }

  const Icon = sessionId ? ArrowUp : Play;
  return (
    <form
      className="input-container flex items-end gap-2 py-1.5 pr-1.5 pl-3"
      onSubmit={submit}
      {...rowControl}
    >
      <textarea
        dir="auto"
        {...ownsEscape}
        rows={1}
        value={text}
        readOnly={isStarting}
        aria-label={placeholder}
        placeholder={placeholder}
        className="field-sizing-content max-h-40 min-w-0 flex-1 resize-none py-1 text-base leading-5 outline-none placeholder:text-muted-foreground"
        onChange={(event) => sessionStore.setInput(draftId, event.target.value)}
        onKeyDown={handleKey}
      />
      {attachments.length > 0 && (
        <span
          title={attachments.map(({ name }) => name).join(', ')}
          className="py-1 text-muted-foreground text-xs leading-5"
        >
          {countOf(attachments.length, 'file')}
        </span>
      )}
      <Button
        type="submit"
        size="icon"
        aria-label={sessionId ? 'Send' : 'Start task'}
        disabled={!canSubmit}
        className="size-7 rounded-full"
      >
        {isStarting ? <Spinner /> : <Icon className="size-3.5" />}
      </Button>
    </form>
  );
}
