import { screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { render } from '../ui/render.fixture';
import { MarkdownEditor } from './markdown-editor';

test('a document is edited as plain text where the editor would show the 1st as the 16th', async () => {
  const text = 'Size 2*3*4 <net>\n\n15. February\n1. April';
  render(<MarkdownEditor version={0} initialContent={text} />);
  expect(await screen.findByRole('textbox')).toHaveProperty('value', text);
});

test('figures that were written as raised are shown so, and the rest of the text as before', async () => {
  render(<MarkdownEditor version={0} initialContent="**CO<sub>2</sub>**: 10<sup>-3</sup> <b>" />);
  expect((await screen.findByText('CO₂')).parentElement?.textContent).toBe('CO₂: 10⁻³ <b>');
});

test('a document whose links have their addresses at its end is shown with its form', async () => {
  const text = 'See **[the docs][1]**\n\n[1]: https://a.example "Docs"\n[//]: # (Ask Bo)';
  render(<MarkdownEditor version={0} initialContent={text} />);
  const lines = (await screen.findByText('[the docs][1]')).closest('[role="textbox"]')?.children ?? [];
  expect([...lines].map(({ textContent }) => textContent)).toEqual(text.replaceAll('**', '').split('\n\n'));
});
