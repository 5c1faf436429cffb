import { cleanup, configure, render as renderElement } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import type { ReactNode } from 'react';
import { onTestFinished } from 'vitest';

// Some parts of a screen are loaded on first use, which takes a busy machine more than the second that is the default.
configure({ asyncUtilTimeout: 20_000 });

/** Draws the element until the running test ends, and gives a user to act on it. */
export function render(element: ReactNode) {
  onTestFinished(cleanup);
  return { ...renderElement(element), user: userEvent.setup() };
}
