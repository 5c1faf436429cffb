import type { MouseEvent } from 'react';

/** For a button that starts something new with each press: a double click starts one. */
export function firstClick(run: () => void) {
  return ({ detail: clicks }: MouseEvent): void => {
    if (clicks < 2) run();
  };
}
