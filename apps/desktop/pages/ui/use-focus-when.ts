import { type RefObject, useEffect } from 'react';

export function useFocusWhen(
  ref: RefObject<HTMLElement | null>,
  condition: boolean,
  options?: FocusOptions,
): void {
  // Depending on the field, not the object, keeps an inline options literal from stealing focus at every render.
  const preventScroll = options?.preventScroll;
  useEffect(() => {
    if (condition) ref.current?.focus({ preventScroll });
  }, [ref, condition, preventScroll]);
}
