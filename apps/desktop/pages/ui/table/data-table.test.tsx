/*
 * Tests the data table through what a user sees and presses: paging, a search that comes in as a
 * prop, and sorting by a header.
 */
import type { ColumnDef } from '@tanstack/react-table';
import { screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { render } from '../render.fixture';
import { DataTable, SortableColumnHeader } from './data-table';

/**
 * Enough rows for three pages, so that two presses of Next reach the last one.
 */
const data = Array.from({ length: 120 }, (_, index) => ({ name: `tool ${index + 1}` }));
const columns: ColumnDef<{ name: string }>[] = [
  { accessorKey: 'name', header: ({ column }) => <SortableColumnHeader column={column} title="Name" /> },
];
const firstCell = () => screen.getAllByRole('cell')[0]?.textContent;

test('pages through the rows, and a new search starts on the first page', async () => {
  const table = (filter: string) => (
    <DataTable columns={columns} data={data} pagination globalFilter={filter} />
  );
  const { user, rerender } = render(table(''));
  await user.click(screen.getByText('Next'));
  await user.click(screen.getByText('Next'));
  screen.getByText('Page 3 of 3');
  expect(screen.getByText('Next')).toHaveProperty('disabled', true);

  // Upper case shows that the search ignores case. It matches tool 7 and tool 70 to 79, eleven
  // rows that fit on one page, so the paging buttons go away.
  rerender(table('TOOL 7'));
  expect(firstCell()).toBe('tool 7');
  expect(screen.queryByText('Next')).toBeNull();
  // The message for an empty table stands in a cell too, so `firstCell` finds it.
  rerender(table('nothing'));
  expect(firstCell()).toBe('No results.');
});

test('a header sorts ascending, descending and ascending again', async () => {
  const { user } = render(<DataTable columns={columns} data={data.slice(0, 3)} />);
  // The rows start out in ascending order, so the first press leaves tool 1 on top.
  for (const expected of ['tool 1', 'tool 3', 'tool 1']) {
    await user.click(screen.getByText('Name'));
    expect(firstCell()).toBe(expected);
  }
});
