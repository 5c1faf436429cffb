import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appToast } from '../ui/app-toast';
import { MemoryDraft } from './memory-draft';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function setUp() {
  const write = vi.fn(async (_content: string) => {});
  const draft = new MemoryDraft('notes', { read: async () => 'stored', write });
  async function stateAfter(ms: number) {
    await vi.advanceTimersByTimeAsync(ms);
    return draft.saveState.getState();
  }
  return { draft, write, stateAfter };
}

test('a burst of edits is written once', async () => {
  const { draft, write, stateAfter } = setUp();
  draft.edit('a');
  expect(await stateAfter(400)).toBe('unsaved');
  draft.edit('ab');
  expect([await stateAfter(500), await stateAfter(2000)]).toEqual(['saved', 'idle']);
  expect(write.mock.calls).toEqual([['ab']]);
});

test('text that cannot be saved is reported and kept, and holds back a rename', async () => {
  const { draft, write, stateAfter } = setUp();
  const toast = vi.spyOn(appToast, 'error');
  const rename = vi.fn(async () => {});
  draft.edit('first');
  await stateAfter(500);
  write.mockRejectedValue(new Error('offline'));
  draft.edit('second');

  expect(await stateAfter(5000)).toBe('error');
  expect(toast).toHaveBeenCalledWith(
    'Failed to save memory',
    expect.objectContaining({ description: 'offline' }),
  );
  expect(await draft.open()).toBe('second');
  await expect(draft.afterSaving(rename)).rejects.toThrow('offline');
  expect(rename).not.toHaveBeenCalled();

  write.mockResolvedValue();
  await draft.afterSaving(rename);
  expect(write).toHaveBeenLastCalledWith('second');
  expect(rename).toHaveBeenCalledOnce();
});

test('what is typed during a slow write is saved after it', async () => {
  const { draft, write, stateAfter } = setUp();
  write.mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 3000)));
  draft.edit('old');
  await stateAfter(500);
  draft.edit('new');
  await stateAfter(1000);
  expect(write).toHaveBeenCalledOnce();
  expect(await stateAfter(2000)).toBe('saved');
  expect(write).toHaveBeenLastCalledWith('new');
});

test('a pending edit does not bring a deleted memory back', async () => {
  const { draft, write, stateAfter } = setUp();
  draft.edit('late');
  await draft.discardWith(async () => {});
  draft.flush();
  await stateAfter(1000);
  expect(write).not.toHaveBeenCalled();
});
