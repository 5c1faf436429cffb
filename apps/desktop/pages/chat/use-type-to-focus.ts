import { type RefObject, useEffect } from 'react';
import type { RichInputHandle } from '../composer/rich-input/rich-input-handle';
import { isOverlayOpen } from '../keyboard/is-overlay-open';
import { isTypingTarget, writesCharacter } from '../keyboard/typing';
import { isFocusFree } from '../ui/focus-rest';

interface TypeToFocusOptions {
  textareaRef: RefObject<RichInputHandle | null> | undefined;
  zoneRef: RefObject<HTMLElement | null>;
  enabled: boolean;
}

/** Sends stray typing to the composer. The key is not consumed, so its character lands there. */
export function useTypeToFocus({ textareaRef, zoneRef, enabled }: TypeToFocusOptions): void {
  useEffect(() => {
    if (!enabled) return;
    function handleKeyDown(event: KeyboardEvent): void {
      if (event.repeat || event.defaultPrevented || !writesCharacter(event)) return;
      const focused = document.activeElement;
      const isUnfocused = isFocusFree();
      // The space bar presses the control that has the focus.
      if (isTypingTarget(focused) || (event.key === ' ' && !isUnfocused) || isOverlayOpen()) return;
      if (isUnfocused || zoneRef.current?.contains(focused)) textareaRef?.current?.focus();
    }
    window.addEventListener('keydown', handleKeyDown);
    return () => window.removeEventListener('keydown', handleKeyDown);
  }, [enabled, textareaRef, zoneRef]);
}
