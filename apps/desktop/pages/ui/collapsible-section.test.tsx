/*
 * Drives the inline rename of a section header through real key presses: a double click on the
 * heading opens the field, and the heading's return marks the end of the edit.
 */
import { screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { CollapsibleSection } from './collapsible-section';
import { render } from './render.fixture';

test.each([
  ['Enter commits the trimmed name once', '  Later {Enter}', [['Later']]],
  ['leaving the field commits', 'Later{Tab}', [['Later']]],
  ['Escape commits nothing', 'Later{Escape}', []],
  ['a blank name commits nothing', '  {Enter}', []],
  ['an unchanged name commits nothing', 'Today{Enter}', []],
])('renaming: %s', async (_name, keys, calls) => {
  const onRename = vi.fn();
  const { user } = render(<CollapsibleSection label="Today" count={2} onRename={onRename} />);
  await user.dblClick(screen.getByText('Today'));
  const field = await screen.findByLabelText('Rename Today');
  // `user.keyboard` types into whatever has the focus, so the keys must wait for the field. They
  // replace the old name: "Later" is expected, not "TodayLater".
  await expect.poll(() => document.activeElement).toBe(field);
  await user.keyboard(keys);
  // Comparing the whole call list after the field has gone also catches a second commit for the
  // same edit.
  await screen.findByRole('heading');
  expect(onRename.mock.calls).toEqual(calls);
});

test('a name that was refused stays in the field, and the user with it', async () => {
  const onRename = vi.fn(async () => false);
  const { user } = render(<CollapsibleSection label="Today" count={2} onRename={onRename} />);
  await user.dblClick(screen.getByText('Today'));
  await user.type(await screen.findByLabelText('Rename Today'), ' and later{Enter}');
  await expect.poll(() => screen.queryByDisplayValue('Today and later')).toBeTruthy();
  await expect.poll(() => document.activeElement).toBe(screen.getByLabelText('Rename Today'));
  // The same text is accepted on the second try, which makes two calls in all.
  onRename.mockResolvedValue(true);
  await user.keyboard('{Enter}');
  await screen.findByRole('heading');
  expect(onRename).toHaveBeenCalledTimes(2);
});
