/*
 * Mounts the form hook twice against a fake main process whose disk is full at first, to follow
 * one edit across a failed save.
 */
import { fail, ok } from '@ostral/contract/envelope';
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { installMainProcess } from '../../stores/main-process.fixture';
import { usePreferencesForm } from './use-preferences-form';

test('notes that could not be saved are still there, and are saved, once the page is opened again', async () => {
  let notes = 'Tea.';
  let isFull = true;
  installMainProcess({
    'config.readPreferences': () => ok({ notes }),
    'config.writePreferences': (changes) => {
      if (isFull) return fail('internal', 'The disk is full');
      notes = Object(changes).notes;
      return ok();
    },
  });
  const page = renderHook(usePreferencesForm);
  await expect.poll(() => page.result.current.form).toEqual({ notes: 'Tea.' });
  act(() => page.result.current.change({ notes: 'Tea. No sugar.' }));
  page.unmount();

  // The assertion comes right after the mount, with no polling: the edit must still be in the
  // shared store, not arrive from a new read.
  const again = renderHook(usePreferencesForm);
  expect(again.result.current.form).toEqual({ notes: 'Tea. No sugar.' });
  // With room on the disk again, leaving the page is enough to get the notes written; no further
  // edit is made.
  isFull = false;
  again.unmount();
  await expect.poll(() => notes).toBe('Tea. No sugar.');
});
