/*
 * Feeds the hook a text with the caret at its end and checks whether a row is already selected,
 * which decides if Enter picks from the menu.
 */
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { renderHook } from '@testing-library/react';
import { act, createRef } from 'react';
import { expect, test, vi } from 'vitest';
import type { RichInputHandle } from '../rich-input/rich-input-handle';
import { useComposerInlineMenus } from './use-composer-inline-menus';

// "#5" leaves no row, as a bare number must equal a label's whole name, while "#5a" does.
test.each([
  ['#urgent', true],
  ['Post it in #general', false],
  ['Do exercise #5', false],
  ['Do exercise #5a', true],
  ['/all', true],
  ['What shows ipconfig /all', false],
])('after %j, Enter chooses from a menu: %s', (input, isChosen) => {
  const inputRef = createRef<RichInputHandle>();
  // With a caret rectangle given, the hook asks nothing else of the handle.
  inputRef.current = { getCaretRect: () => new DOMRect() } as RichInputHandle;
  const ignore = vi.fn();
  const { result } = renderHook(() =>
    useComposerInlineMenus({
      inputRef,
      input,
      appItems: [],
      labels: [{ id: '5a', name: '5a', icon: 'tag' }],
      skills: [{ slug: 'call-notes', metadata: { name: 'Call notes' } } as LoadedSkill],
      editInput: ignore,
      onBadgeCreated: ignore,
      onAddLabel: ignore,
    }),
  );
  act(() => result.current.handleInputChange(input, input.length));
  // No menu and a menu without a chosen row both count as -1.
  expect((result.current.menu?.selectedIndex ?? -1) >= 0).toBe(isChosen);
});
