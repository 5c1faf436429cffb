/*
 * Checks that a key pressed with Ctrl, and its release, get from a framed page to the document
 * around it, while a plain letter does not.
 */
import { fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { render } from '../../ui/render.fixture';
import { HtmlFrame } from './html-frame';

test('the window hears of the hotkeys that are pressed in a page, and of their end', () => {
  render(<HtmlFrame html="<p>Offer</p>" label="Offer" />);
  const frame = screen.getByLabelText<HTMLIFrameElement>('Offer');
  const page = document.implementation.createHTMLDocument();
  // This has to come before the load event, since that is when the component takes the frame's
  // document and attaches its listeners.
  Object.defineProperty(frame, 'contentDocument', { value: page });
  fireEvent.load(frame);
  const heard: string[] = [];
  for (const type of ['keydown', 'keyup'] as const)
    document.body.addEventListener(type, ({ key }) => heard.push(`${type} ${key}`));
  page.dispatchEvent(new KeyboardEvent('keydown', { key: 'x', bubbles: true }));
  page.dispatchEvent(new KeyboardEvent('keydown', { key: 'm', ctrlKey: true, bubbles: true }));
  // Ctrl is already up here, yet the release is passed on: only `keydown` is filtered by its
  // modifiers.
  page.dispatchEvent(new KeyboardEvent('keyup', { key: 'm', bubbles: true }));
  expect(heard).toEqual(['keydown m', 'keyup m']);
});
