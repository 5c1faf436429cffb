/*
 * These tests drive the keyboard layer from both ends. The hotkey tables call the formatting and
 * matching functions directly with made-up platforms and key events. The remaining tests render
 * small components inside the real providers, press keys or call zone steps, then look at which
 * actions ran, which element has the focus or which row is selected.
 */
import { act, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { ownsEscape } from '../ui/owns-escape';
import { render } from '../ui/render.fixture';
import { ActionRegistryProvider, useRegisterAction } from './action-registry-provider';
import { FocusProvider, type FocusZoneId, useFocusContext, useFocusZone } from './focus-zones';
import { formatHotkey, matchesHotkey } from './hotkey';
import type { ActionId } from './keyboard-actions';
import { useListboxNavigation } from './use-listbox-navigation';

test.each([
  ['MacIntel', '⌘⇧A'],
  ['Linux x86_64', 'Ctrl+Shift+A'],
])('a hotkey on %s reads %s', (platform, text) => {
  const spy = vi.spyOn(navigator, 'platform', 'get').mockReturnValue(platform);
  expect(formatHotkey('Mod+Shift+a')).toBe(text);
  spy.mockRestore();
});

// The typed character decides before the position of the key does: "a" at KeyQ must not count as
// Q, while "&" at Digit1 still counts as 1, since French digits need Shift. A last value of true
// in a row means that Shift is held.
test.each([
  ['French', 'a', 'KeyQ', 'mod+q', false],
  ['French', 'q', 'KeyA', 'mod+q', true],
  ['French', '&', 'Digit1', 'mod+1', true],
  ['French', ',', 'KeyM', 'mod+,', true],
  ['French', 'Dead', 'BracketLeft', 'mod+[', true],
  ['Dvorak', 'w', 'Comma', 'mod+,', false],
  ['German', '/', 'Digit7', 'mod+/', true, true],
  ['German', '/', 'Digit7', 'mod+7', false, true],
  ['Russian', 'т', 'KeyN', 'mod+n', true],
])(
  'on a %s keyboard, "%s" at %s with Control is %s: %s',
  (_layout, key, code, hotkey, expected, shiftKey = false) => {
    const press = new KeyboardEvent('keydown', { key, code, ctrlKey: true, shiftKey });
    expect(matchesHotkey(press, hotkey)).toBe(expected);
  },
);

// A held Escape runs its action once, but a held bracket key runs its action at each of the three
// presses. Escape runs nothing while text in the field is selected.
test.each([
  ['page', '{Control>}n', ['app.newChat']],
  ['page', '{Control>}{Shift>}n', []],
  ['field', '{Control>}b', []],
  ['field', '{Control>}n', ['app.newChat']],
  ['field', '{Control>}k', ['app.commandPalette']],
  ['field', '{Escape}', ['chat.stopProcessing']],
  ['page', '{Escape>3}', ['chat.stopProcessing']],
  ['page', '{Control>}{]>3}', Array(3).fill('nav.goForward')],
  ['field', '{Control>}a{/Control}{Escape}', []],
  ['find bar', '{Escape}', []],
])('in the %s, %s runs %j', async (place, keys, expected) => {
  const ran: ActionId[] = [];
  function Binding({ id }: { id: ActionId }) {
    // One action is registered but disabled, so it must not turn up in `ran` whatever is pressed.
    useRegisterAction(id, () => ran.push(id), { enabled: () => id !== 'nav.returnToSessions' });
    return null;
  }
  const ids = [
    'app.newChat',
    'app.commandPalette',
    'nav.goForward',
    'nav.returnToSessions',
    'chat.stopProcessing',
  ] as const;
  const { user } = render(
    <ActionRegistryProvider>
      {ids.map((id) => (
        <Binding key={id} id={id} />
      ))}
      <input aria-label="field" defaultValue="text" />
      <input aria-label="find bar" {...ownsEscape} />
    </ActionRegistryProvider>,
  );
  // No control is labelled "page", so the query gives null there and the focus stays outside both
  // inputs.
  screen.queryByLabelText(place)?.focus();
  await user.keyboard(keys);
  expect(ran).toEqual(expected);
});

test('zones take the focus in their fixed order, both ways round', () => {
  let zones!: ReturnType<typeof useFocusContext>;
  function Zone({ id }: { id: FocusZoneId }) {
    zones = useFocusContext();
    return <div id={id} ref={useFocusZone({ zoneId: id }).zoneRef} tabIndex={-1} />;
  }
  // The zones mount in another order than the one expected below, so mount order cannot pass for
  // the fixed order.
  render(
    <FocusProvider>
      <Zone id="chat" />
      <Zone id="sidebar" />
      <Zone id="session-list" />
    </FocusProvider>,
  );
  // With no zone focused, a step back lands on chat, the last; a step on from there wraps to the
  // sidebar. The functions are collected before the first one runs, so each must find the current
  // zone when called.
  const visited = [
    zones.focusPreviousZone,
    zones.focusNextZone,
    zones.focusNextZone,
    zones.focusPreviousZone,
    zones.focusPreviousZone,
  ].map((step) => {
    act(step);
    return document.activeElement?.id;
  });
  expect(visited).toEqual(['chat', 'sidebar', 'session-list', 'sidebar', 'chat']);
});

test('a list wraps, leaves keys to the controls in its rows, and keeps an active row when it shrinks', async () => {
  const onDelete = vi.fn();
  function List({ items }: { items: string[] }) {
    const list = useListboxNavigation({ items, getId: (item) => item, onDelete });
    return (
      <div {...list.getContainerProps()}>
        {items.map((item, index) => (
          <div key={item} {...list.getItemProps(item, index)}>
            <input aria-label={item} />
          </div>
        ))}
      </div>
    );
  }
  const active = () => screen.getByRole('option', { selected: true }).id;
  const { user, rerender } = render(<List items={['a', 'b', 'c']} />);
  // A delete handler is given, so this Backspace would delete row "a" if it got past the input.
  await user.type(screen.getByLabelText('a'), 'x y{Backspace}');
  expect(onDelete).not.toHaveBeenCalled();

  // Shift+Tab goes from the input to its own row, index 0, and ArrowUp wraps from there to index
  // 2.
  await user.keyboard('{Shift>}{Tab}{/Shift}{ArrowUp}');
  expect(active()).toBe('item-c');
  rerender(<List items={['a', 'b']} />);
  expect(active()).toBe('item-b');
});
