import { type ComponentProps, useLayoutEffect } from 'react';

/**
 * Makes what Radix has hidden from screen readers inert as well, but for the menu: under a dialog that a hotkey has
 * opened meanwhile it is hidden too, and it gets the focus back. Returns the undoing.
 */
function makePageInert(): () => void {
  const hidden = [...document.querySelectorAll('[data-aria-hidden]:not([inert], :has([data-menu-surface]))')];
  for (const element of hidden) element.setAttribute('inert', '');
  return () => {
    for (const element of hidden) element.removeAttribute('inert');
  };
}

/**
 * The element of a menu or a select's list, given to Radix with `asChild`. While it is open the page behind it is
 * hidden from screen readers, so nothing there may take the focus.
 */
export function MenuSurface(props: ComponentProps<'div'> & { 'data-state'?: 'open' | 'closed' }) {
  const isOpen = props['data-state'] === 'open';

  // A layout effect, so that the page is released before the chosen action moves the focus into it.
  useLayoutEffect(() => {
    if (!isOpen) return;
    let release: (() => void) | undefined;
    // Radix hides the page in a later effect.
    const frame = requestAnimationFrame(() => {
      release = makePageInert();
    });
    return () => {
      cancelAnimationFrame(frame);
      release?.();
    };
  }, [isOpen]);

  return <div data-menu-surface {...props} />;
}
