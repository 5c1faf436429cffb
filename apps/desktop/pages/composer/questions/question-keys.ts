import { writesCharacter } from '../../keyboard/typing';
import {
  type AskUserQuestionPanelState,
  buildAskUserQuestionAnswers,
  lastSelectableRow,
  type QuestionAction,
} from './question-state';

export type QuestionKeyAction = QuestionAction | { type: 'submit' };

type Key = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'metaKey' | 'ctrlKey' | 'altKey'>;

/**
 * Whether a key begins an answer in the user's own words. The space bar presses the row that has the focus, and a digit chooses
 * one, where there are options.
 */
export function isWriting(event: Key, { questions, currentIndex }: AskUserQuestionPanelState): boolean {
  const choosesRow = /^\d$/.test(event.key) && questions[currentIndex]?.options.length !== 0;
  return event.key !== ' ' && !choosesRow && writesCharacter(event);
}

export function isAnswered(state: AskUserQuestionPanelState): boolean {
  const question = state.questions[state.currentIndex];
  return question !== undefined && buildAskUserQuestionAnswers(state)[question.id]?.answers.length !== 0;
}

/**
 * A question is left with an answer, or by "Skip": the row that has the focus when it opens looks chosen, and the row for the
 * user's own words is chosen before there are any.
 */
export function advanceAction(state: AskUserQuestionPanelState): QuestionKeyAction | undefined {
  const { currentIndex, questions, answers } = state;
  const isSkipped = answers[questions[currentIndex]?.id ?? '']?.kind === 'skipped';
  if (!isSkipped && !isAnswered(state)) return undefined;
  return { type: currentIndex === questions.length - 1 ? 'submit' : 'move-next' };
}

/** Nothing for a key that keeps its usual meaning. */
export function resolveQuestionKeyAction(
  event: Key,
  state: AskUserQuestionPanelState,
  isEditingCustom: boolean,
): QuestionKeyAction | undefined {
  const { key, shiftKey, metaKey, ctrlKey, altKey } = event;
  const question = state.questions[state.currentIndex];
  if (!question) return undefined;
  const last = lastSelectableRow(question);

  const isTyped = isWriting(event, state);
  if (!isTyped && (metaKey || ctrlKey || altKey))
    return key === 'Enter' && !altKey ? advanceAction(state) : undefined;
  if (key === 'Enter' && !shiftKey) {
    if (!question.multiSelect && isAnswered(state)) return advanceAction(state);
    return isEditingCustom ? undefined : { type: 'select-row', rowNumber: state.focusedRowNumber };
  }
  if (key === 'ArrowUp' || key === 'ArrowDown') {
    const rowNumber = Math.min(last, Math.max(1, state.focusedRowNumber + (key === 'ArrowUp' ? -1 : 1)));
    return question.multiSelect
      ? { type: 'set-focused-row-number', rowNumber }
      : { type: 'select-row', rowNumber, activateCustomInput: false };
  }
  if (key === 'Escape') return { type: isEditingCustom ? 'deactivate-custom-input' : 'skip-current' };
  if (isEditingCustom) return undefined;
  if (key === 'ArrowLeft') return { type: 'move-previous' };
  if (key === 'ArrowRight') return { type: 'move-next' };
  // The character itself goes into the field that this opens.
  if (isTyped) return { type: 'select-row', rowNumber: last };
  return /^[1-9]$/.test(key) && Number(key) <= last
    ? { type: 'select-row', rowNumber: Number(key) }
    : undefined;
}
