import type { MouseEvent } from 'react';

/**
 * For a button that starts something new with each press, or gives its place to another one: a double click counts once.
 */
export function firstClick(run: () => void) {
  return ({ detail: clicks }: MouseEvent): void => {
    if (clicks < 2) run();
  };
}

/** The same for a button that submits its form. */
export function submitOnFirstClick(event: MouseEvent): void {
  if (event.detail > 1) event.preventDefault();
}

/**
 * For a button that takes its row off a list, but not at once: a double click counts once, but whoever goes on clicking
 * is emptying the list.
 */
export function rowClick(run: () => void) {
  return ({ detail: clicks }: MouseEvent): void => {
    if (clicks !== 2) run();
  };
}
