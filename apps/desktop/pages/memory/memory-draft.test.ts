/*
 * Drives a draft against a mocked store under fake timers, so that the delays before a save and
 * after it can be stepped through exactly. Each test edits, advances the clock, and then checks
 * the save state together with the arguments of `write`. The second argument matters as much as
 * the first: it is the stored text which the draft believes it is replacing.
 */
import type { Action } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appToast } from '../ui/app-toast';
import { MemoryConflict, MemoryDraft } from './memory-draft';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * By default the store accepts every write and echoes it. `stateAfter` also runs pending promise
 * callbacks, so 0 ms is enough to let queued requests proceed.
 */
function setUp() {
  const write = vi.fn(async (content: string, _previous?: string) => content);
  const read = vi.fn(async () => 'stored');
  const draft = new MemoryDraft('notes', { read, write });
  async function stateAfter(ms: number) {
    await vi.advanceTimersByTimeAsync(ms);
    return draft.saveState.getState();
  }
  return { draft, read, write, stateAfter };
}

test('a burst of edits is written once, and a long one while the user types on', async () => {
  const { draft, write, stateAfter } = setUp();
  draft.edit('a');
  expect(await stateAfter(400)).toBe('unsaved');
  // A second edit does not restart the 500 ms timer: 400 + 100 ms after the first one, "ab" is
  // written.
  draft.edit('ab');
  expect(await stateAfter(100)).toBe('saved');
  draft.edit('abc');
  // Saved after 500 ms, then idle once the 2000 ms of showing it are over.
  expect([await stateAfter(500), await stateAfter(2000)]).toEqual(['saved', 'idle']);
  expect(write.mock.calls).toEqual([
    ['ab', undefined],
    ['abc', 'ab'],
  ]);
});

test('text that cannot be saved is reported and kept, and holds back a rename', async () => {
  const { draft, write, stateAfter } = setUp();
  const toast = vi.spyOn(appToast, 'error');
  const rename = vi.fn(async () => {});
  draft.edit('first');
  await stateAfter(500);
  write.mockRejectedValue(new Error('offline'));
  draft.edit('second');

  // The failure comes at 500 ms, and nothing retries by itself in the rest of the time.
  expect(await stateAfter(5000)).toBe('error');
  expect(toast).toHaveBeenCalledWith(
    'Failed to save memory',
    expect.objectContaining({ description: 'offline' }),
  );
  // Unsaved text wins over the store, which would answer "stored".
  expect(await draft.open()).toBe('second');
  await expect(draft.afterSaving(rename)).rejects.toThrow('offline');
  expect(rename).not.toHaveBeenCalled();

  write.mockResolvedValue('second');
  await draft.afterSaving(rename);
  // The failed write left the known text at "first", so that is still the previous one.
  expect(write).toHaveBeenLastCalledWith('second', 'first');
  expect(rename).toHaveBeenCalledOnce();
});

test('what is typed during a slow write is saved after it', async () => {
  const { draft, write, stateAfter } = setUp();
  write.mockImplementationOnce((text) => new Promise((resolve) => setTimeout(resolve, 3000, text)));
  draft.edit('old');
  await stateAfter(500);
  draft.edit('new');
  await stateAfter(1000);
  // The first write runs from 500 to 3500 ms. The flush for "new" is due at 1000 ms but waits in
  // the queue.
  expect(write).toHaveBeenCalledOnce();
  expect(await stateAfter(2000)).toBe('saved');
  expect(write).toHaveBeenLastCalledWith('new', 'old');
});

test('what is typed during a slow look at the stored text is saved at once, and stays', async () => {
  const { draft, read, write, stateAfter } = setUp();
  await draft.open();
  read.mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 3000, 'theirs')));
  draft.refresh();
  // Lets the slow read begin before the edit; otherwise the refresh would stop at the unsaved
  // text.
  await stateAfter(0);
  draft.edit('mine');
  draft.flush();
  expect(await stateAfter(0)).toBe('saved');
  expect(write).toHaveBeenLastCalledWith('mine', 'stored');
  await stateAfter(3000);
  // By now nothing is unsaved, but the known text went from "stored" to "mine" during the read, so
  // the late answer is dropped.
  expect(draft.opened.getState().text).toBe('stored');
});

test('a pending edit does not bring a deleted memory back', async () => {
  const { draft, write, stateAfter } = setUp();
  draft.edit('late');
  await draft.discardWith(async () => {});
  // Discarding has cleared both the text and its timer, so neither this flush nor the wait finds
  // anything to write.
  draft.flush();
  await stateAfter(1000);
  expect(write).not.toHaveBeenCalled();
});

test('a change made elsewhere replaces the editor, but never what was typed in it', async () => {
  const { draft, read, write, stateAfter } = setUp();
  const toast = vi.spyOn(appToast, 'error');
  await draft.open();
  read.mockResolvedValue('theirs');
  draft.refresh();
  await stateAfter(0);
  // Opening made version 1, and the changed text made version 2.
  expect(draft.opened.getState()).toEqual({ text: 'theirs', version: 2 });

  read.mockResolvedValue('Also theirs');
  write.mockRejectedValueOnce(new MemoryConflict());
  draft.edit('theirs, mine');
  // Ignored, because an edit is pending. The known text stays "theirs", which lets the write
  // detect the conflict.
  draft.refresh();
  expect(await stateAfter(500)).toBe('error');
  expect(write).toHaveBeenLastCalledWith('theirs, mine', 'theirs');
  expect(draft.opened.getState().version).toBe(2);

  const { action } = toast.mock.lastCall?.[1] ?? {};
  // Presses the toast's action, which forgets the known text and flushes again. That is why the
  // next write has no previous text.
  (action as Action).onClick(new MouseEvent('click') as never);
  expect(await stateAfter(0)).toBe('saved');
  expect(write).toHaveBeenLastCalledWith('theirs, mine', undefined);
});
