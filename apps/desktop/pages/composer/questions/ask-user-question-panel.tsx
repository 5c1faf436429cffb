/*
 * Shows one question of a request at a time and sends the answers to all of them together. The
 * whole progress sits in one state object; clicks on rows and keys become actions for `perform`,
 * which either sends the answers or runs the reducer. Two places outlast the component:
 * `keptAnswers` holds the full state by request, and the session store holds the typed drafts. On
 * mount the kept state is preferred, and the drafts fill in where there is none.
 */
import { answerDraftId } from '@ostral/core/sessions/answer-draft';
import type { SessionUserInputRequest } from '@ostral/core/sessions/pending-user-action-request';
import { ChevronLeft, ChevronRight, X } from 'lucide-react';
import { useEffect, useId, useRef, useState } from 'react';
import { useSessionStore } from '../../stores/session/session-state';
import { sessionStore } from '../../stores/session/session-store';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';
import { ownsEscape } from '../../ui/owns-escape';
import type { QuestionResponse } from '../structured/structured-input';
import { advanceAction, type QuestionKeyAction } from './question-keys';
import { CustomAnswerRow, QuestionOptionRow } from './question-rows';
import {
  type AskUserQuestionPanelState,
  askUserQuestionReducer,
  buildAskUserQuestionAnswers,
  chosenOptions,
  initialQuestionState,
  type QuestionAction,
  usesDraft,
} from './question-state';
import { focusRow, isBusyElsewhere, useQuestionPanelKeyboard } from './use-question-panel-keyboard';

/** By request, also what was chosen. The panel goes away whenever the user looks at another chat. */
const keptAnswers = new Map<string, AskUserQuestionPanelState>();

/**
 * Takes a snapshot with `getState` instead of subscribing, as the drafts are needed only to build
 * the first state. Questions without text are left out, because `initialQuestionState` marks each
 * id it receives as answered in the user's own words.
 */
function typedAnswers(request: AskUserQuestionPanelProps['request']): Record<string, string> {
  const { drafts } = useSessionStore.getState();
  return Object.fromEntries(
    request.questions.flatMap((question) => {
      const text = drafts.get(answerDraftId(request, question))?.input;
      return text ? [[question.id, text]] : [];
    }),
  );
}

interface AskUserQuestionPanelProps {
  /** Read once: key the panel by the request's id. */
  request: Pick<SessionUserInputRequest, 'sessionId' | 'requestId' | 'questions'>;
  onResponse: (response: QuestionResponse) => void;
  unstyled?: boolean;
}

/** Puts the agent's questions one at a time, and answers them all at once. */
export function AskUserQuestionPanel({ request, onResponse, unstyled }: AskUserQuestionPanelProps) {
  // The id alone would not do: some models number their calls anew in each chat.
  const key = JSON.stringify(request);
  // The initializer runs on the first render only. The kept state comes first because it also
  // knows the position and the chosen options, which the drafts don't.
  const [state, setState] = useState(
    () => keptAnswers.get(key) ?? initialQuestionState(request.questions, typedAnswers(request)),
  );
  // Saves after each change rather than on unmount, so the entry is up to date whenever the panel
  // disappears.
  useEffect(() => {
    keptAnswers.set(key, state);
  }, [key, state]);
  // The updater form lets several actions in a row build on one another instead of on the state of
  // the last render.
  const dispatch = (action: QuestionAction) => setState((current) => askUserQuestionReducer(current, action));
  const { questions, currentIndex, isCustomInputActive, focusedRowNumber } = state;
  const question = questions[currentIndex];
  const panelRef = useRef<HTMLFieldSetElement>(null);

  const isLast = currentIndex === questions.length - 1;
  // Undefined while the current question is neither answered nor skipped, which disables the
  // button below. Skipping the last question doesn't send anything: the panel stays there, and
  // this becomes `submit`.
  const advance = advanceAction(state);
  const questionTextId = useId();

  // Takes the state as an argument because `close` answers from a blank one, in which each
  // question yields an empty list.
  function respond(answered: AskUserQuestionPanelState): void {
    onResponse({ type: 'ask_user_question', answers: buildAskUserQuestionAnswers(answered) });
  }

  // `submit` is not known to the reducer, since it changes no state but calls out to the owner.
  function perform(action: QuestionKeyAction): void {
    if (action.type === 'submit') respond(state);
    else dispatch(action);
  }
  const handleKeyDown = useQuestionPanelKeyboard(panelRef, state, perform);

  /** What is marked by now was not sent, and must not be: it can be the very thing that the user shrinks from. */
  const close = () => respond(initialQuestionState(questions));

  // The focus is on the row that the keys act on, so that a screen reader says which.
  useEffect(() => {
    const panel = panelRef.current;
    if (question && panel && !isBusyElsewhere(panel)) focusRow(panel);
  }, [question, isCustomInputActive, focusedRowNumber]);

  // Has to come after the hooks, which must run in the same order in each render. The reducer
  // keeps the index within range, so this applies only to a request without questions.
  if (!question) return null;
  const isMultiSelect = question.multiSelect ?? false;
  const chosen = chosenOptions(state, question);
  // For a multi-select question `usesDraft` holds until it is skipped, even with nothing typed.
  // The mark of the custom row therefore also asks for a draft that isn't blank.
  const draft = state.customDrafts[question.id] ?? '';
  // Digits reach rows 1 to 9 only: with nine options, the custom row is row 10 and shows no key.
  // Without options no row has one, since a digit then begins a typed answer.
  const rowProps = (rowNumber: number) => ({
    rowNumber,
    hasKey: question.options.length > 0 && rowNumber <= 9,
    isMultiSelect,
    isFocused: rowNumber === focusedRowNumber,
    onSelect: () => perform({ type: 'select-row', rowNumber }),
  });
  const optionRows = question.options.map((option, index) => ({
    ...option,
    ...rowProps(index + 1),
    isChosen: chosen.includes(index),
  }));

  // `|| undefined` drops the data attribute altogether instead of writing "false"; a skipped
  // question counts as an entry too. The inner block is keyed by the question's id, so it is
  // mounted afresh for each question and its scroll position starts at the top.
  return (
    <fieldset
      ref={panelRef}
      aria-label="Question wizard"
      aria-describedby={questionTextId}
      data-is-being-answered={Object.keys(state.answers).length > 0 || undefined}
      tabIndex={-1}
      className={cn('min-w-0 p-2 outline-none', !unstyled && 'rounded-lg bg-background shadow-minimal')}
      onKeyDown={handleKeyDown}
      {...ownsEscape}
    >
      <div className="flex items-center gap-0.5 pl-2.5 text-muted-foreground text-xs">
        <span className="mr-1 font-medium">Question</span>
        <IconButton
          size="sm"
          data-stepper
          label="Previous question"
          disabled={currentIndex === 0}
          onClick={() => perform({ type: 'move-previous' })}
        >
          <ChevronLeft />
        </IconButton>
        <span className="tabular-nums">{`${currentIndex + 1} of ${questions.length}`}</span>
        <IconButton
          size="sm"
          data-stepper
          label="Next question"
          disabled={isLast}
          onClick={() => perform({ type: 'move-next' })}
        >
          <ChevronRight />
        </IconButton>
        <IconButton size="sm" label="Close without an answer" className="ml-auto" onClick={close}>
          <X />
        </IconButton>
      </div>
      <div
        key={question.id}
        className="max-h-[min(55vh,var(--composer-scroll-room,100vh))] space-y-0.5 overflow-y-auto p-px"
      >
        <p
          id={questionTextId}
          dir="auto"
          className="wrap-anywhere select-text whitespace-pre-line px-2.5 pt-1 pb-2 font-medium text-base"
        >
          {question.question}
        </p>
        {optionRows.map((row) => (
          <QuestionOptionRow key={row.rowNumber} {...row} />
        ))}
        <CustomAnswerRow
          {...rowProps(optionRows.length + 1)}
          isChosen={
            isCustomInputActive || (usesDraft(state, question) && (!isMultiSelect || draft.trim() !== ''))
          }
          isActive={isCustomInputActive}
          draft={draft}
          onDraftChange={(value) => {
            // The reducer's copy feeds the input and the answers. The copy in the session store is
            // the one that `typedAnswers` reads when there is no kept state.
            perform({ type: 'set-custom-draft', value });
            sessionStore.setInput(answerDraftId(request, question), value);
          }}
        />
      </div>
      <div className="flex justify-end gap-2 px-1 pt-2 pb-1">
        <Button variant="ghost" size="sm" onClick={() => dispatch({ type: 'skip-current' })}>
          Skip
        </Button>
        <Button size="sm" disabled={!advance} onClick={() => advance && perform(advance)}>
          {isLast ? 'Submit answers' : 'Next'}
        </Button>
      </div>
    </fieldset>
  );
}
