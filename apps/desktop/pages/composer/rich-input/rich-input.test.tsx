/*
 * Checks that the field's caret offset and the document's selection agree, also when one has moved
 * without the other.
 */
import { createRef } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from '../../ui/render.fixture';
import { RichInput } from './rich-input';
import type { RichInputHandle } from './rich-input-handle';

test('the caret is where the last key has put it, before the platform tells of that', () => {
  // Keeps the field from hearing of selection changes, so selectionStart has to read the live
  // selection to answer 5 instead of the stored 4.
  const tell = vi.spyOn(document, 'addEventListener').mockImplementation(() => {});
  onTestFinished(() => tell.mockRestore());
  const ref = createRef<RichInputHandle>();
  render(<RichInput ref={ref} value="Call." onChange={() => {}} />);
  ref.current?.focus();
  ref.current?.setSelectionRange(4);
  getSelection()?.collapse(ref.current?.element?.firstChild ?? null, 5);
  expect(ref.current?.selectionStart).toBe(5);
});

test('whoever comes back to a text goes on where they were, whatever gave them the focus', () => {
  const ref = createRef<RichInputHandle>();
  render(<RichInput ref={ref} value="Call." onChange={() => {}} />);
  const root = ref.current!.element!;
  // Without the focus this only stores the offset; the focus handler applies it.
  ref.current?.setSelectionRange(4);
  // As Chromium does before it tells of the focus.
  getSelection()?.collapse(root.firstChild, 0);
  root.focus();
  expect(getSelection()?.anchorOffset).toBe(4);
});
