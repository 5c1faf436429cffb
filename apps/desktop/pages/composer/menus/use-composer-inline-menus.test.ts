import { renderHook } from '@testing-library/react';
import { act, createRef } from 'react';
import { expect, test, vi } from 'vitest';
import type { RichInputHandle } from '../rich-input/rich-input-handle';
import { useComposerInlineMenus } from './use-composer-inline-menus';

test.each([
  ['#urgent', true],
  ['Post it in #general', false],
  ['Do exercise #5', false],
  ['Do exercise #5a', true],
])('after %j, Enter chooses or adds a label: %s', (input, isOffered) => {
  const inputRef = createRef<RichInputHandle>();
  inputRef.current = { getCaretRect: () => new DOMRect() } as RichInputHandle;
  const ignore = vi.fn();
  const { result } = renderHook(() =>
    useComposerInlineMenus({
      inputRef,
      input,
      appItems: [],
      labels: [{ id: '5a', name: '5a', icon: 'tag' }],
      skills: [],
      editInput: ignore,
      onBadgeCreated: ignore,
      onAddLabel: ignore,
    }),
  );
  act(() => result.current.handleInputChange(input, input.length));
  expect(result.current.menu !== undefined).toBe(isOffered);
});
