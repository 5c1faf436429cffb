/*
 * Shows Markdown in the editor and checks what its textbox then holds. Each test first waits for
 * an element, since the view behind the component is loaded lazily. After that, text, HTML or list
 * values are read from the DOM.
 */
import { screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { render } from '../ui/render.fixture';
import { MarkdownEditor } from './markdown-editor';

test('what the editor does not draw stands there as it is written', async () => {
  const text = 'Size <net>, [![plan](b.png)](https://a.example), [](https://b.example)\n\n$$\nx^2\n$$';
  render(<MarkdownEditor version={0} content={text} />);
  // textContent puts nothing between blocks, so the formula directly follows the closing bracket.
  expect((await screen.findByRole('textbox')).textContent).toBe(
    'Size <net>, ![plan](b.png), [](https://b.example)$$\nx^2\n$$',
  );
});

test('a document that was changed elsewhere is shown as it now reads, and who is in it stays there', async () => {
  const onChange = vi.fn();
  const show = (version: number, text: string) => (
    <MarkdownEditor version={version} content={text} onChange={onChange} />
  );
  const { rerender } = render(show(0, 'See the plan'));
  (await screen.findByRole('textbox')).focus();
  rerender(show(1, 'See **it**'));
  // Checked without waiting: the view takes over the new text in a layout effect, which has run
  // when rerender returns.
  expect(screen.getByRole('textbox').innerHTML).toBe('<p>See <strong>it</strong></p>');
  await waitFor(() => expect(screen.getByRole('textbox')).toBe(document.activeElement));
  expect(onChange).not.toHaveBeenCalled();
});

test('the points of a list have the numbers that were written where these do not count on', async () => {
  render(<MarkdownEditor version={0} content={'15. February\n1. April\n\nEnd\n\n1. Book\n1. Send'} />);
  await screen.findByText('End');
  // An item without a value attribute reads as 0. In the first list 15 and 1 must be set, while
  // the repeated 1 of the second is left to the browser's count.
  expect(screen.getAllByRole<HTMLLIElement>('listitem').map(({ value }) => value)).toEqual([15, 1, 0, 0]);
});

test('a document whose links have their addresses at its end is shown with its form', async () => {
  const text = 'See **[the docs][1]**\n\n[1]: https://a.example "Docs"\n[//]: # (Ask Bo)';
  render(<MarkdownEditor version={0} content={text} />);
  const lines = (await screen.findByText('[the docs][1]')).closest('[role="textbox"]')?.children ?? [];
  expect([...lines].map(({ textContent }) => textContent)).toEqual([
    'See [the docs][1]',
    '[1]: https://a.example "Docs"[//]: # (Ask Bo)',
  ]);
});
