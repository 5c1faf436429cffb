import { screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { render } from '../ui/render.fixture';
import { MarkdownEditor } from './markdown-editor';

test('a document is edited as plain text where the editor would not show all of it', async () => {
  const text = 'Size 2*3*4 <net>\n\n[![plan](b.png)](https://a.example)';
  render(<MarkdownEditor version={0} content={text} />);
  expect(await screen.findByRole('textbox')).toHaveProperty('value', text);
});

test('a document that was changed elsewhere is shown as it now reads, and who is in it stays there', async () => {
  const onChange = vi.fn();
  const show = (version: number, text: string) => (
    <MarkdownEditor version={version} content={text} onChange={onChange} />
  );
  const { rerender } = render(show(0, 'See the plan'));
  (await screen.findByRole('textbox')).focus();
  const plain = '[![plan](b.png)](https://a.example)';
  rerender(show(1, plain));
  expect(screen.getByRole('textbox')).toHaveProperty('value', plain);
  expect(screen.getByRole('textbox')).toBe(document.activeElement);
  rerender(show(2, 'See **it**'));
  expect(screen.getByRole('textbox').innerHTML).toBe('<p>See <strong>it</strong></p>');
  await waitFor(() => expect(screen.getByRole('textbox')).toBe(document.activeElement));
  expect(onChange).not.toHaveBeenCalled();
});

test('a document is shown with the signs and numbers of its own that are no points of a list', async () => {
  const text = '15. February\n1. April\n+ 2 right\n- 1 wrong\n\n* until May\n\nThanks!\n--\nAda\n\n**End**';
  render(<MarkdownEditor version={0} content={text} />);
  const lines = (await screen.findByText('End')).closest('[role="textbox"]')?.querySelectorAll('p') ?? [];
  expect([...lines].map(({ innerHTML }) => innerHTML.replaceAll('<br>', '\n')).slice(0, 3)).toEqual(
    text.split('\n\n').slice(0, 3),
  );
});

test('figures that were written as raised are shown so, and the rest of the text as before', async () => {
  render(<MarkdownEditor version={0} content="**CO<sub>2</sub>**: 10<sup>-3</sup> <b>" />);
  expect((await screen.findByText('CO₂')).parentElement?.textContent).toBe('CO₂: 10⁻³ <b>');
});

test('a document whose links have their addresses at its end is shown with its form', async () => {
  const text = 'See **[the docs][1]**\n\n[1]: https://a.example "Docs"\n[//]: # (Ask Bo)';
  render(<MarkdownEditor version={0} content={text} />);
  const lines = (await screen.findByText('[the docs][1]')).closest('[role="textbox"]')?.children ?? [];
  expect([...lines].map(({ textContent }) => textContent)).toEqual(text.replaceAll('**', '').split('\n\n'));
});
