import { type KeyboardEvent as ReactKeyboardEvent, type RefObject, useEffect } from 'react';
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

/** One long press must not mark an answer, send it and go on with the next question. */
const isHeldEnter = ({ key, repeat }: KeyboardEvent) => key === 'Enter' && repeat;

/** Whether the user has gone to the row for their own words, which Enter opens. */
function isAtOwnWords({ questions, currentIndex, focusedRowNumber }: AskUserQuestionPanelState): boolean {
  const question = questions[currentIndex];
  return focusedRowNumber > 1 && question !== undefined && focusedRowNumber === lastSelectableRow(question);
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

/** Returns the panel's own key handler, and serves the keys of a user whose focus is elsewhere. */
export function useQuestionPanelKeyboard(
  panelRef: RefObject<HTMLElement | null>,
  state: AskUserQuestionPanelState,
  perform: (action: QuestionKeyAction) => void,
  takesKeys: boolean,
  onStrayLetter: () => void,
) {
  const latest = useLatest({ state, perform });

  useEffect(() => {
    if (!takesKeys) return;
    function onKeyDown(event: KeyboardEvent): void {
      const panel = panelRef.current;
      if (
        isHeldEnter(event) ||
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
      // A shortcut that was meant for something else must not send the question unanswered.
      if (!action || (action.type === 'submit' && !isAnswered(state))) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      panel.focus();
      if (action.type !== 'skip-current') perform(action);
    }
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [panelRef, latest, takesKeys]);

  return ({ nativeEvent: event }: ReactKeyboardEvent): void => {
    if (event.isComposing) return;
    if (!takesKeys || isHeldEnter(event)) {
      if (event.key !== 'Tab') event.preventDefault();
      return;
    }
    if (isPressingControl(event)) return;
    const isTyping = isTypingTarget(event.target);
    const action = resolveQuestionKeyAction(event, state, isTyping);
    if (!action) {
      const { key, metaKey, ctrlKey, altKey } = event;
      const isLetter = /^\S$/u.test(key) && !metaKey && !ctrlKey && !altKey;
      if (isLetter && !isTyping && !isAtOwnWords(state)) onStrayLetter();
      return;
    }
    event.preventDefault();
    perform(action);
  };
}
