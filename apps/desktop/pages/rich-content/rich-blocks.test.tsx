/*
 * Checks the rich blocks by what a user sees and by how often they read files. Most tests render a
 * block with stubbed platform actions, drive it by clicks, keys or focus, and then look at the
 * page and at the calls that the stubs received. The last cases test the base target in HTML as
 * plain string work.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { type PlatformActions, PlatformActionsProvider } from '../platform/platform-actions';
import { render } from '../ui/render.fixture';
import { injectBaseTarget } from './html/inject-base-target';
import MarkdownHtmlBlock from './html/markdown-html-block';
import MarkdownImageBlock from './image/markdown-image-block';
import MarkdownJsonBlock from './json/markdown-json-block';
import { MarkdownImage } from './markdown/markdown-image';
import MarkdownDatatableBlock from './table/markdown-datatable-block';
import { WrittenAtContext } from './written-at';

/**
 * Blocks reach files through the actions context, so a test passes just the callbacks that its
 * block needs.
 */
function show(block: ReactNode, actions: PlatformActions = {}) {
  return render(<PlatformActionsProvider actions={actions}>{block}</PlatformActionsProvider>);
}

/**
 * Names a file instead of holding rows, so the table has to go through `onReadFile`.
 */
const TABLE = JSON.stringify({ src: 'data/deals.json', columns: [{ key: 'stage', label: 'Stage' }] });
const cells = () => screen.getAllByRole('cell').map((cell) => cell.textContent);

test('a table reads its file once, then sorts, groups and collapses it', async () => {
  const onReadFile = vi.fn(async () => '[{"stage": "won"}, {"stage": "lost"}, {"stage": "won"}]');
  const { user } = show(<MarkdownDatatableBlock code={TABLE} />, { onReadFile });
  // The header appears once the file is read, and the first click on it sorts upwards.
  await user.click(await screen.findByRole('button', { name: 'Stage' }));
  expect(cells()).toEqual(['lost', 'won', 'won']);

  await user.click(screen.getByRole('button', { name: 'Table Controls' }));
  // Walks the menu by keyboard until the table is grouped by Stage.
  await user.keyboard('{ArrowDown}{ArrowDown}{ArrowRight}{Enter}{Escape}');
  await user.click(screen.getByRole('button', { name: /Stage: won/ }));
  // Headings are cells too. The sort still holds, so "lost" leads, and the collapsed group keeps
  // its heading but loses its two rows.
  expect(cells()).toEqual(['Stage: lost (1)', 'lost', 'Stage: won (2)']);
  // Sorting, grouping and collapsing work on the rows already loaded.
  expect(onReadFile.mock.calls).toEqual([['data/deals.json']]);
});

// The file cannot be read, is not JSON, or is JSON of the wrong shape; each has its own message.
test.each([
  [() => Promise.reject(new Error('No such file')), 'No such file'],
  [async () => '{', 'Failed to parse data file as JSON'],
  [async () => '7', 'File does not contain valid datatable data'],
])('a table says why its file is of no use (%#)', async (onReadFile, message) => {
  show(<MarkdownDatatableBlock code={TABLE} />, { onReadFile });
  expect((await screen.findByRole('alert')).textContent).toBe(message);
});

// Each case gives a block, the time of its file and the number of notes expected. The answer is
// set at 11,000, so a file of 10,000 gets no note and one of 20,000 gets one.
test.each([
  [MarkdownDatatableBlock, 10_000, 0],
  [MarkdownDatatableBlock, 20_000, 1],
  [MarkdownHtmlBlock, 20_000, 1],
  [() => <MarkdownImage src="/a/sales.png" />, 20_000, 1],
])('%o says when its file is newer than the answer', async (Block, modifiedAt, notes) => {
  const stats = Promise.resolve({ modifiedAt });
  show(
    <WrittenAtContext value={11_000}>
      <Block code={TABLE} />
    </WrittenAtContext>,
    {
      onReadFile: async () => '[{"stage": "won"}]',
      onReadFileDataUrl: async () => 'data:,a',
      onReadFileStats: () => stats,
    },
  );
  // The block must have settled and the file times arrived before counting, or the case with no
  // note would pass too early.
  await waitFor(() => expect(screen.queryByRole('status')).toBeNull());
  await act(() => stats);
  expect(screen.queryAllByText(/newer than this answer/)).toHaveLength(notes);
});

test('a preview reads a file again only after a failure', async () => {
  const onReadFileDataUrl = vi.fn((path: string) =>
    path === 'a.png' ? Promise.resolve('data:,a') : Promise.reject(new Error('Gone')),
  );
  const { user } = show(<MarkdownImageBlock code='{"items": [{"src": "a.png"}, {"src": "b.png"}]}' />, {
    onReadFileDataUrl,
  });
  for (const _round of [1, 2]) {
    await screen.findByRole('img', { name: 'Generated image' });
    expect(screen.queryByRole('alert')).toBeNull();
    await user.click(screen.getByRole('button', { name: 'Next item' }));
    await screen.findByText('Gone');
    await user.click(screen.getByRole('button', { name: 'Previous item' }));
  }
  // The picture that loaded is read once for both rounds, while the one that failed is tried anew
  // on each visit.
  expect(onReadFileDataUrl.mock.calls.flat()).toEqual(['a.png', 'b.png', 'b.png']);
});

test('a picture that was replaced meanwhile is shown as it is when the user comes back', async () => {
  let modifiedAt = 1;
  // The address carries the time of its reading, so `src` tells which read is on show.
  const onReadFileDataUrl = vi.fn(async () => `data:,${modifiedAt}`);
  show(<MarkdownImageBlock code='{"src": "a.png"}' />, {
    onReadFileDataUrl,
    onReadFileStats: async () => ({ modifiedAt }),
  });
  const picture = await screen.findByRole('img', { name: 'Generated image' });
  // The first focus finds the time still at 1 and reads nothing more. The second finds 2 and reads
  // again, so the number of calls equals the time.
  for (const time of [1, 2]) {
    modifiedAt = time;
    await act(async () => fireEvent.focus(window));
    expect(picture.getAttribute('src')).toBe(`data:,${time}`);
    expect(onReadFileDataUrl).toHaveBeenCalledTimes(time);
  }
});

test('JSON inside JSON becomes a subtree, closed from the third level on', async () => {
  const { user } = show(
    <MarkdownJsonBlock code={JSON.stringify({ result: JSON.stringify({ page: { id: 'deep' } }) })} />,
  );
  // The string under `result` is already a subtree, but `page` starts closed and hides its `id`.
  expect(screen.queryByText('"deep"')).toBeNull();
  await user.click(screen.getByRole('button', { name: /^page/ }));
  expect(screen.getByText('"deep"')).toBeTruthy();
});

// A head with attributes or capitals is kept, `<header>` is not taken for `<head>`, and an
// existing base stays as it is.
test.each([
  ['<HEAD lang="en">x', '<HEAD lang="en"><base target="_top">x'],
  ['<html><header>', '<html><head><base target="_top"></head><header>'],
  ['<base href="/">', '<base href="/">'],
])('gives %s a base target', (html, expected) => {
  expect(injectBaseTarget(html)).toBe(expected);
});
