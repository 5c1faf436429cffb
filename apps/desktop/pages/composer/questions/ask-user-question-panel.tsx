import type { UserInputRequest } from '@ostral/core/agent/user-input-request';
import { ChevronLeft, ChevronRight, X } from 'lucide-react';
import { useEffect, useReducer, useRef } from 'react';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';
import { ownsEscape } from '../../ui/owns-escape';
import type { QuestionResponse } from '../structured/structured-input';
import { advanceAction, type QuestionKeyAction } from './question-keys';
import { CustomAnswerRow, QuestionOptionRow } from './question-rows';
import {
  askUserQuestionReducer,
  buildAskUserQuestionAnswers,
  chosenOptions,
  initialQuestionState,
} from './question-state';
import { useQuestionPanelKeyboard } from './use-question-panel-keyboard';

interface AskUserQuestionPanelProps {
  /** Read once: key the panel by the request's id. */
  request: Pick<UserInputRequest, 'questions'>;
  onResponse: (response: QuestionResponse) => void;
  includeCustomAnswer?: boolean;
  unstyled?: boolean;
}

/** Puts the agent's questions one at a time, and answers them all at once. */
export function AskUserQuestionPanel({
  request,
  onResponse,
  includeCustomAnswer = false,
  unstyled,
}: AskUserQuestionPanelProps) {
  const [state, dispatch] = useReducer(
    askUserQuestionReducer,
    initialQuestionState(request.questions, includeCustomAnswer),
  );
  const { questions, currentIndex, isCustomInputActive } = state;
  const question = questions[currentIndex];
  const panelRef = useRef<HTMLFieldSetElement>(null);

  function perform(action: QuestionKeyAction): void {
    if (action.type === 'submit')
      onResponse({ type: 'ask_user_question', answers: buildAskUserQuestionAnswers(state) });
    else dispatch(action);
  }
  const handleKeyDown = useQuestionPanelKeyboard(panelRef, state, perform);

  useEffect(() => {
    const panel = panelRef.current;
    if (question)
      (isCustomInputActive ? panel?.querySelector('input') : panel)?.focus({ preventScroll: true });
  }, [question, isCustomInputActive]);

  if (!question) return null;
  const isLast = currentIndex === questions.length - 1;
  const isMultiSelect = question.multiSelect ?? false;
  const chosen = chosenOptions(state, question);
  const draft = state.customDrafts[question.id] ?? '';
  const rowProps = (rowNumber: number) => ({
    rowNumber,
    isMultiSelect,
    isFocused: rowNumber === state.focusedRowNumber,
    onSelect: () => perform({ type: 'select-row', rowNumber }),
  });
  const optionRows = question.options.map((option, index) => ({
    ...option,
    ...rowProps(index + 1),
    isChosen: chosen.includes(index),
  }));

  return (
    <fieldset
      ref={panelRef}
      aria-label="Question wizard"
      tabIndex={-1}
      className={cn('min-w-0 p-2 outline-none', !unstyled && 'rounded-lg bg-background shadow-minimal')}
      onKeyDown={handleKeyDown}
      {...ownsEscape}
    >
      <div className="flex items-center gap-0.5 pl-2.5 text-muted-foreground text-xs">
        <span className="mr-1 font-medium">Question</span>
        <IconButton
          size="sm"
          label="Previous question"
          disabled={currentIndex === 0}
          onClick={() => perform({ type: 'move-previous' })}
        >
          <ChevronLeft />
        </IconButton>
        <span className="tabular-nums">{`${currentIndex + 1} of ${questions.length}`}</span>
        <IconButton
          size="sm"
          label="Next question"
          disabled={isLast}
          onClick={() => perform({ type: 'move-next' })}
        >
          <ChevronRight />
        </IconButton>
        <IconButton size="sm" label="Close" className="ml-auto" onClick={() => perform({ type: 'submit' })}>
          <X />
        </IconButton>
      </div>
      <div key={question.id} className="max-h-[55vh] space-y-0.5 overflow-y-auto p-px">
        <p className="wrap-anywhere select-text whitespace-pre-line px-2.5 pt-1 pb-2 font-medium text-base">
          {question.question}
        </p>
        {optionRows.map((row) => (
          <QuestionOptionRow key={row.rowNumber} {...row} />
        ))}
        {includeCustomAnswer && (
          <CustomAnswerRow
            {...rowProps(optionRows.length + 1)}
            isChosen={
              isCustomInputActive ||
              (isMultiSelect ? draft.trim() !== '' : state.answers[question.id]?.kind === 'custom')
            }
            isActive={isCustomInputActive}
            draft={draft}
            onDraftChange={(value) => perform({ type: 'set-custom-draft', value })}
          />
        )}
      </div>
      <div className="flex justify-end gap-2 px-1 pt-2 pb-1">
        <Button variant="ghost" size="sm" onClick={() => perform({ type: 'skip-current' })}>
          Skip
        </Button>
        <Button size="sm" onClick={() => perform(advanceAction(state))}>
          {isLast ? 'Submit answers' : 'Next'}
        </Button>
      </div>
    </fieldset>
  );
}
