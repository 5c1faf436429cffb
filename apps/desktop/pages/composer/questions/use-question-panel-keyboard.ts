import { type KeyboardEvent as ReactKeyboardEvent, type RefObject, useEffect, useRef } from 'react';
import { isOverlayOpen } from '../../keyboard/is-overlay-open';
import { isTypingTarget } from '../../keyboard/typing';
import { isFocusFree } from '../../ui/focus-rest';
import { useLatest } from '../../ui/use-latest';
import { advanceAction, isAnswered, type QuestionKeyAction, resolveQuestionKeyAction } from './question-keys';
import { type AskUserQuestionPanelState, lastSelectableRow } from './question-state';

/** Enter on a button or a link presses it; only the rows leave that key to the panel. */
function isPressingControl({ key, target, metaKey, ctrlKey }: KeyboardEvent): boolean {
  return (
    key === 'Enter' &&
    !metaKey &&
    !ctrlKey &&
    target instanceof Element &&
    target.matches('a, button:not([data-question-row])')
  );
}

/**
 * Whether the user's keys belong outside the panel: to a mail's text, or to the list of chats, whose next arrow and Enter
 * would answer. The message field has made way for the panel.
 */
export function isBusyElsewhere(panel: HTMLElement): boolean {
  const focused = document.activeElement;
  if (!focused || isFocusFree() || panel.contains(focused)) return false;
  return focused.matches(':focus-visible') && !focused.closest('[inert]');
}

const isLetter = ({ key, metaKey, ctrlKey, altKey }: KeyboardEvent) =>
  /^\S$/u.test(key) && !metaKey && !ctrlKey && !altKey;

/** Who chooses a row by its number looks at it before they type on. */
const FIGURE_PAUSE_MS = 500;

const begunBy = ({ key, timeStamp }: KeyboardEvent, before = '') => ({
  digits: /^\d$/.test(key) ? before + key : '',
  at: timeStamp,
});

/** The row that the keys act on, or the field in it. */
export function focusRow(panel: HTMLElement): void {
  panel
    .querySelector<HTMLElement>('input, [data-question-row][tabindex="0"]')
    ?.focus({ preventScroll: true });
}

/** Returns the panel's own key handler, and serves the keys of a user whose focus is elsewhere. */
export function useQuestionPanelKeyboard(
  panelRef: RefObject<HTMLElement | null>,
  state: AskUserQuestionPanelState,
  perform: (action: QuestionKeyAction) => void,
) {
  const latest = useLatest({ state, perform });
  /** The digits that have just chosen rows. With more at once, they are the beginning of an amount such as 1500. */
  const begun = useRef({ digits: '', at: 0 });

  function takeBegunDigits({ key, timeStamp }: KeyboardEvent): string {
    const { digits, at } = begun.current;
    const isOneFigure = /^[\d.,]$/.test(key) && timeStamp - at < FIGURE_PAUSE_MS;
    begun.current = { digits: '', at: 0 };
    return isOneFigure ? digits : '';
  }

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent): void {
      const panel = panelRef.current;
      if (
        !panel ||
        panel.closest('[inert]') ||
        panel.contains(document.activeElement) ||
        event.defaultPrevented
      )
        return;
      if (isTypingTarget(event.target) || isPressingControl(event) || isOverlayOpen()) return;
      // They scroll, or move within a control. A digit has no other meaning there.
      if (event.key.startsWith('Arrow') && isBusyElsewhere(panel)) return;
      const { state, perform } = latest.current;
      const action =
        event.key === 'Enter' && isAnswered(state)
          ? advanceAction(state)
          : resolveQuestionKeyAction(event, state, false);
      const question = state.questions[state.currentIndex];
      if (!action && question && isLetter(event) && /^\d$/.test(event.key)) {
        focusRow(panel);
        // The digit itself goes into the field that this opens.
        perform({ type: 'select-row', rowNumber: lastSelectableRow(question) });
      }
      // A shortcut that was meant for something else must not send the question unanswered.
      if (!action || (action.type === 'submit' && !isAnswered(state))) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      focusRow(panel);
      if (action.type !== 'skip-current') perform(action);
      begun.current = begunBy(event);
    }
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [panelRef, latest]);

  return ({ nativeEvent: event }: ReactKeyboardEvent): void => {
    if (event.isComposing || isPressingControl(event)) return;
    const isTyping = isTypingTarget(event.target);
    const action = resolveQuestionKeyAction(event, state, isTyping);
    const question = state.questions[state.currentIndex];
    const digits = takeBegunDigits(event);
    if (action) {
      event.preventDefault();
      perform(action);
      begun.current = begunBy(event, digits);
    } else if (question && (digits || (!isTyping && isLetter(event)))) {
      // Where several options can be chosen, this takes back what the digits chose.
      for (const digit of digits) perform({ type: 'select-row', rowNumber: Number(digit) });
      // The letter itself goes into the field that this opens.
      perform({ type: 'select-row', rowNumber: lastSelectableRow(question) });
      if (digits)
        perform({ type: 'set-custom-draft', value: (state.customDrafts[question.id] ?? '') + digits });
    }
  };
}
