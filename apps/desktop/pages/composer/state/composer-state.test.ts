/*
 * Covers the way of a typed text through the composer: holding it and reporting it to the owner,
 * what Enter does, replacements while typing, the triggers of inline menus and the skills that a
 * message names.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { findInlineTrigger } from '../menus/menu-matching';
import { resolveComposerKeyAction } from './composer-key-action';
import { resolveSkillSlugs } from './composer-submit';
import { applyInputTransforms } from './input-transforms';
import { useComposerState } from './use-composer-state';

// The owner must hear "hi" but never "h" alone, so the report carries the latest text.
test('typing reaches the owner while it goes on or on unmount, and old text never comes back', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const onInputChange = vi.fn();
  const { result, rerender, unmount } = renderHook(
    (inputValue) => useComposerState({ inputValue, onInputChange }),
    { initialProps: '' },
  );
  act(() => result.current.setInput('h'));
  vi.advanceTimersByTime(200);
  act(() => result.current.setInput('hi'));
  vi.advanceTimersByTime(100);
  rerender('hi');
  // The owner empties the field after it has taken the text, and "hi" must not return.
  rerender('');
  expect(result.current.input).toBe('');
  // No time passes before the unmount, so this report cannot depend on a timer.
  act(() => result.current.setInput('bye'));
  unmount();
  expect(onInputChange.mock.calls).toEqual([['hi'], ['bye']]);
});

// Each case changes a plain Enter with the setting "enter" and no menu.
test.each([
  [{}, 'submit'],
  [{ shiftKey: true }, 'none'],
  [{ ctrlKey: true }, 'submit-now'],
  [{ isComposing: true }, 'none'],
  [{ menuRowCount: 2 }, 'none'],
  [{ menuRowCount: 0 }, 'submit'],
  [{ sendMessageKey: 'cmd-enter' }, 'none'],
  [{ sendMessageKey: 'cmd-enter', metaKey: true }, 'submit'],
] as const)('Enter with %j is %s', (given, action) => {
  expect(
    resolveComposerKeyAction({
      key: 'Enter',
      shiftKey: false,
      metaKey: false,
      ctrlKey: false,
      isComposing: false,
      sendMessageKey: 'enter',
      ...given,
    }),
  ).toBe(action);
});

// "ß" has no single capital in common use and Georgian sentences begin without one, so both stay.
// Code and a line in Arabic keep their arrows, but a Latin line below the Arabic one does not.
test.each([
  ['hello', 'Hello'],
  ['/daily', '/daily'],
  ['ß', 'ß'],
  ['გამარჯობა', 'გამარჯობა'],
  ['A <=> ', 'A ⇔ '],
  ['A `x -> ', 'A `x -> '],
  ['```\nx != ', '```\nx != '],
  ['ميناء -> ', 'ميناء -> '],
  ['ميناء\nPort -> ', 'ميناء\nPort → '],
])('%j becomes %j', (typed, text) => {
  expect(applyInputTransforms(typed, typed.length, true)).toEqual({ text, caret: text.length });
});

// In Turkish the capital of "i" keeps its dot.
test('a message begins with the capital that its letter has in the language of the user', () => {
  vi.spyOn(navigator, 'language', 'get').mockReturnValue('tr-TR');
  expect(applyInputTransforms('iyi', 3, true).text).toBe('İyi');
});

test.each([
  ['email@', undefined],
  ['(@gm', 'gm'],
  ['@google dr', 'google dr'],
  ['@a\n', undefined],
  ['Meet Ada @ school', undefined],
  ['Meet Ada @3', undefined],
  ['a/b', undefined],
  ['@Gmail /da', 'da'],
  ['#a/b', 'a/b'],
  ['#仕事', '仕事'],
  ['@Été', 'Été'],
])('%j opens a menu on %j', (text, filter) => {
  expect(findInlineTrigger(text, text.length)?.filter).toBe(filter);
});

// Three spellings, one of them capitalised, give one slug. The slash in "a/other" follows a
// letter, so it names nothing.
test('a skill is sent once, however it is named', () => {
  const skills = ['brief', 'other'].map((slug) => ({ slug, sdkCommand: `ws:${slug}` }));
  expect(resolveSkillSlugs('[skill:brief] /Brief /ws:brief a/other', skills)).toEqual(['brief']);
});
