/*
 * Keeps the progress through a list of questions as plain data and changes it only by returning
 * new objects. `initialQuestionState` makes the first state, `askUserQuestionReducer` derives each
 * next one, and `buildAskUserQuestionAnswers` reads the reply out at the end. The position is an
 * index, while answers and drafts are stored by question id. Drafts are kept apart from answers,
 * so typed text survives when the user chooses an option or skips.
 */
import type { UserInputQuestion, UserInputResponse } from '@ostral/core/agent/user-input-request';

/** A question without an answer counts as skipped. */
type QuestionAnswer = { kind: 'options'; optionIndices: number[] } | { kind: 'custom' } | { kind: 'skipped' };

export interface AskUserQuestionPanelState {
  questions: readonly UserInputQuestion[];
  currentIndex: number;
  /**
   * Has no entry for a question until a row is selected, it is skipped, or a draft is restored.
   */
  answers: Record<string, QuestionAnswer>;
  /**
   * Stored as typed; trimming waits until the answers are built.
   */
  customDrafts: Record<string, string>;
  /** Rows count from 1; the custom row follows the options. */
  focusedRowNumber: number;
  /**
   * Whether the custom row is open for typing. The row can be chosen without that, as when
   * `activateCustomInput` is false.
   */
  isCustomInputActive: boolean;
}

export type QuestionAction =
  | { type: 'select-row'; rowNumber: number; activateCustomInput?: boolean }
  | { type: 'set-focused-row-number'; rowNumber: number }
  | { type: 'set-custom-draft'; value: string }
  | { type: 'deactivate-custom-input' | 'move-previous' | 'move-next' | 'skip-current' };

type State = AskUserQuestionPanelState;

/** `customDrafts` is what the user had typed when the window was closed. */
export function initialQuestionState(
  questions: readonly UserInputQuestion[],
  customDrafts: State['customDrafts'] = {},
): State {
  // Questions come from the model, which may leave the options out.
  const complete = questions.map((question) => ({ ...question, options: question.options ?? [] }));
  // Each restored draft marks its question as `custom`. For a multi-select question this means
  // that no options are chosen, and the draft counts anyway.
  return {
    questions: complete,
    currentIndex: 0,
    answers: Object.fromEntries(Object.keys(customDrafts).map((id) => [id, { kind: 'custom' }])),
    customDrafts,
    focusedRowNumber: 1,
    isCustomInputActive: false,
  };
}

/** The row for the user's own words comes last. */
export function lastSelectableRow({ options }: UserInputQuestion): number {
  return options.length + 1;
}

/**
 * Gives an empty list for a question that is unanswered, skipped or answered in the user's own
 * words.
 */
export function chosenOptions({ answers }: State, question: UserInputQuestion): number[] {
  const answer = answers[question.id];
  return answer?.kind === 'options' ? answer.optionIndices : [];
}

/** The draft of a multi-select question counts beside its options. */
export function usesDraft({ answers }: State, { id, multiSelect }: UserInputQuestion): boolean {
  const kind = answers[id]?.kind;
  return multiSelect ? kind !== 'skipped' : kind === 'custom';
}

function withAnswer(state: State, question: UserInputQuestion, answer: QuestionAnswer): State {
  return { ...state, answers: { ...state.answers, [question.id]: answer } };
}

function goTo(state: State, index: number): State {
  const question = state.questions[index];
  // An index outside the list returns the state as it came. This makes `move-previous` on the
  // first question and `move-next` on the last do nothing.
  if (!question) return state;
  const isCustom = state.answers[question.id]?.kind === 'custom';
  // Focus lands on what was answered before. With three options, a `custom` answer gives row 4,
  // the indices [1, 2] give row 2, and no answer gives row 1.
  const [firstChosen = 0] = chosenOptions(state, question);
  return {
    ...state,
    currentIndex: index,
    isCustomInputActive: isCustom,
    focusedRowNumber: (isCustom ? question.options.length : firstChosen) + 1,
  };
}

function selectRow(
  state: State,
  question: UserInputQuestion,
  rowNumber: number,
  activateCustomInput: boolean,
): State {
  const index = rowNumber - 1;
  const focused = { ...state, focusedRowNumber: rowNumber, isCustomInputActive: false };
  // Each row number beyond the options means the custom row.
  if (index >= question.options.length) {
    const onCustomRow = { ...focused, isCustomInputActive: activateCustomInput };
    // In a multi-select question the chosen options stay, as the typed text is added to them. In a
    // single-select one, `custom` replaces the option chosen before.
    return withAnswer(
      onCustomRow,
      question,
      question.multiSelect
        ? { kind: 'options', optionIndices: chosenOptions(state, question) }
        : { kind: 'custom' },
    );
  }
  // With multi-select, selecting toggles: [0, 2] and row 2 give [0, 1, 2], and row 2 again gives
  // [0, 2]. A single-select question starts from an empty list, so the new row replaces the old
  // one and selecting it twice keeps it. Sorting puts the labels in the order of the list, not of
  // the clicks.
  const chosen = question.multiSelect ? chosenOptions(state, question) : [];
  const optionIndices = chosen.includes(index)
    ? chosen.filter((other) => other !== index)
    : [...chosen, index].sort((a, b) => a - b);
  return withAnswer(focused, question, { kind: 'options', optionIndices });
}

export function askUserQuestionReducer(state: State, action: QuestionAction): State {
  const question = state.questions[state.currentIndex];
  if (!question) return state;
  switch (action.type) {
    case 'select-row':
      return selectRow(state, question, action.rowNumber, action.activateCustomInput ?? true);
    case 'set-focused-row-number':
      // Moves the focus without touching the answers. An open text field stays open only if the
      // focus is still on the custom row.
      return {
        ...state,
        focusedRowNumber: action.rowNumber,
        isCustomInputActive: state.isCustomInputActive && action.rowNumber > question.options.length,
      };
    case 'set-custom-draft':
      return { ...state, customDrafts: { ...state.customDrafts, [question.id]: action.value } };
    case 'deactivate-custom-input':
      return { ...state, isCustomInputActive: false };
    case 'move-previous':
      return goTo(state, state.currentIndex - 1);
    case 'move-next':
      return goTo(state, state.currentIndex + 1);
    case 'skip-current':
      // The answer is marked before the move. On the last question `goTo` returns exactly what it
      // is given, so the mark is kept there, and the text field has to be closed here.
      return goTo(
        { ...withAnswer(state, question, { kind: 'skipped' }), isCustomInputActive: false },
        state.currentIndex + 1,
      );
  }
}

/** Every question gets an entry. */
export function buildAskUserQuestionAnswers(state: State): UserInputResponse['answers'] {
  return Object.fromEntries(
    state.questions.map((question) => {
      // Labels come first, then the draft if it counts. Each text is trimmed, and blank or missing
      // ones drop out: labels "A" and "B" with the draft " x " give ["A", "B", "x"], and a skipped
      // question gives an empty list.
      const labels = chosenOptions(state, question).map((index) => question.options[index]?.label);
      const texts = usesDraft(state, question) ? [...labels, state.customDrafts[question.id]] : labels;
      return [question.id, { answers: texts.flatMap((text) => text?.trim() || []) }];
    }),
  );
}
