/*
 * Checks that a long text and a long list are drawn only in part at first, and grow by the button
 * or by a find in page.
 */
import { act, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { JsonTree } from '../rich-content/json/json-tree';
import { phrasePattern, useSoughtText } from '../stores/app/sought-text-store';
import { render } from '../ui/render.fixture';
import { CodeLinesView } from './code-lines-view';

const lines = Array.from({ length: 30_000 }, (_, line) => `line ${line}`);

test.each([
  ['a long text', <CodeLinesView key="text" code={lines.join('\n')} />, 'line 20000'],
  ['a long list', <JsonTree key="json" value={lines.map((name) => ({ name }))} />, '150: '],
])('%s is drawn piece by piece', async (_, view, later) => {
  const { container, user } = render(view);
  expect(container.querySelectorAll('*').length).toBeLessThan(5000);
  expect(container.textContent).not.toContain(later);
  await user.click(screen.getByRole('button', { name: /^Show more/ }));
  expect(container.textContent).toContain(later);
});

test('a long text is drawn as far as find in page finds something, and stays so', () => {
  const { container } = render(<CodeLinesView code={lines.join('\n')} />);
  // Capitals, to show that the search ignores case.
  act(() => useSoughtText.setState({ pattern: phrasePattern('LINE 20000') }));
  expect(container.textContent).toContain('line 20001');
  // Ending the search must not shrink the text again.
  act(() => useSoughtText.setState({ pattern: null }));
  expect(container.textContent).toContain('line 20001');
  // However many there are: the last may be what the user is after, as in a log.
  act(() => useSoughtText.setState({ pattern: phrasePattern('line') }));
  expect(container.textContent).toContain('line 29999');
});
