import { type KeyboardEvent as ReactKeyboardEvent, type RefObject, useEffect } from 'react';
import { isOverlayOpen } from '../../keyboard/is-overlay-open';
import { isTypingTarget } from '../../keyboard/typing';
import { isFocusFree } from '../../ui/focus-rest';
import { useLatest } from '../../ui/use-latest';
import {
  advanceAction,
  isAnswered,
  isWriting,
  type QuestionKeyAction,
  resolveQuestionKeyAction,
} from './question-keys';
import type { AskUserQuestionPanelState } from './question-state';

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
      // They scroll, or move within a control. What is typed has no other meaning there.
      if (event.key.startsWith('Arrow') && isBusyElsewhere(panel)) return;
      const { state, perform } = latest.current;
      const action =
        event.key === 'Enter' && isAnswered(state)
          ? advanceAction(state)
          : resolveQuestionKeyAction(event, state, false);
      if (!action) return;
      if (!isWriting(event, state)) event.preventDefault();
      event.stopImmediatePropagation();
      focusRow(panel);
      if (action.type !== 'skip-current') perform(action);
    }
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [panelRef, latest]);

  return ({ nativeEvent: event }: ReactKeyboardEvent): void => {
    if (event.isComposing || isPressingControl(event)) return;
    const action = resolveQuestionKeyAction(event, state, isTypingTarget(event.target));
    if (!action) return;
    if (!isWriting(event, state)) event.preventDefault();
    perform(action);
  };
}
