import type { MouseEvent } from 'react';

/**
 * For a button that starts something new with each press, or may stand where another one was pressed: a double click
 * counts once. Whoever goes on clicking means it, as when a list is emptied row by row.
 */
export function firstClick(run: () => void) {
  return ({ detail: clicks }: MouseEvent): void => {
    if (clicks !== 2) run();
  };
}

/** The same for a button that submits its form. */
export function submitOnFirstClick(event: MouseEvent): void {
  if (event.detail > 1) event.preventDefault();
}
