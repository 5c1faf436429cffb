/*
 * Lets the user answer a task's question in place, from a chip that opens into a small form. The
 * text lives in the session store under an id made from the request and the question, so it
 * outlasts both folding and unmounting. Sending passes the trimmed text to the caller and waits to
 * hear whether it was delivered.
 */
import { answerDraftId } from '@ostral/core/sessions/answer-draft';
import type { AskUserQuestionUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import { ChevronDown, MessageCircleQuestion, Send } from 'lucide-react';
import { useRef, useState } from 'react';
import { CompactMarkdown } from '../../rich-content/markdown/markdown-renderer';
import { useSessionStore } from '../../stores/session/session-state';
import { sessionStore } from '../../stores/session/session-store';
import { appToast } from '../../ui/app-toast';
import { Button } from '../../ui/button';
import { TextArea } from '../../ui/text-area';
import { CollapsedChip } from './collapsed-chip';
import type { QuestionResponse } from './structured-input';

interface InlineQuestionChipProps {
  prompt: AskUserQuestionUserActionRequest;
  /** Answers whether the response was delivered; the text stays in the field until it is. */
  onResponse: (response: QuestionResponse) => Promise<boolean>;
  onRefuse: () => void;
  defaultExpanded?: boolean;
  className?: string;
}

export function InlineQuestionChip({
  prompt,
  onResponse,
  onRefuse,
  defaultExpanded = false,
  className,
}: InlineQuestionChipProps) {
  const [isExpanded, setExpanded] = useState(defaultExpanded);
  const [isSending, setSending] = useState(false);
  const fieldRef = useRef<HTMLTextAreaElement>(null);
  // Only the first question is shown and answered, whatever else the request holds.
  const [question] = prompt.request.questions;
  const draftId = question && answerDraftId(prompt.request, question);
  // Read from the store on each change, so the field also follows edits to the draft that are made
  // elsewhere. The hook has to stand before the early return, because React needs the same hooks
  // in every render.
  const answer = useSessionStore((state) => state.drafts.get(draftId ?? '')?.input ?? '');
  // A request without questions shows nothing.
  if (!draftId) return null;

  function expand(): void {
    setExpanded(true);
    // The field does not exist until the form has been rendered, so the focus waits for the next
    // frame. If the form has gone again by then, nothing happens.
    requestAnimationFrame(() => fieldRef.current?.focus());
  }

  const send = async () => {
    // Keeps the send button disabled until the reply is in, so that a second click cannot send the
    // answer twice.
    setSending(true);
    // The answer goes under the question's id as a list of one, without the white space around it.
    // Nothing here empties the field: the text disappears when its draft leaves the store.
    const isDelivered = await onResponse({
      type: 'ask_user_question',
      answers: { [question.id]: { answers: [answer.trim()] } },
    });
    setSending(false);
    if (!isDelivered)
      appToast.error('Could not send your answer', { description: 'It is still in the field. Try again.' });
  };

  return (
    <div data-stop-row-open data-attention-kind="task-input" className={className}>
      {isExpanded ? (
        <form
          className="input-container space-y-3 p-3"
          onSubmit={(event) => {
            // Without this, the browser would submit the form itself and load the page anew.
            event.preventDefault();
            void send();
          }}
        >
          <button
            type="button"
            className="focus-ring flex w-full items-center gap-2 rounded-sm font-medium text-sm"
            onClick={() => setExpanded(false)}
          >
            <MessageCircleQuestion className="size-4 text-info-text" />
            Input needed
            <ChevronDown className="ml-auto size-3.5 text-muted-foreground" />
          </button>
          <CompactMarkdown className="max-h-[30vh] overflow-y-auto">{question.question}</CompactMarkdown>
          <TextArea
            ref={fieldRef}
            aria-label="Answer"
            placeholder="Answer..."
            rows={3}
            className="min-h-23 resize-y"
            value={answer}
            onChange={({ target }) => sessionStore.setInput(draftId, target.value)}
          />
          <div className="flex justify-end gap-2">
            <Button variant="ghost" size="sm" onClick={() => setExpanded(false)}>
              Collapse
            </Button>
            <Button variant="ghost" size="sm" onClick={onRefuse}>
              Dismiss
            </Button>
            <Button type="submit" size="sm" disabled={isSending || answer.trim() === ''}>
              <Send className="size-3.5" />
              Send answer
            </Button>
          </div>
        </form>
      ) : (
        <CollapsedChip
          icon={MessageCircleQuestion}
          heading="Needs input"
          action="Answer task question"
          text={question.question}
          onExpand={expand}
        />
      )}
    </div>
  );
}
