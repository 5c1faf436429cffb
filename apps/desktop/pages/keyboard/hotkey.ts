import { isMac } from '../platform/is-mac';

/** Keys that are matched by their place on the keyboard, whatever the layout makes of it. */
const PHYSICAL_KEYS: Record<string, string> = {
  '[': 'BracketLeft',
  ']': 'BracketRight',
  ',': 'Comma',
  '.': 'Period',
  left: 'ArrowLeft',
  right: 'ArrowRight',
  up: 'ArrowUp',
  down: 'ArrowDown',
  escape: 'Escape',
};

const KEY_CAPS: Record<string, string> = {
  mod: 'Ctrl',
  shift: 'Shift',
  alt: 'Alt',
  escape: 'Esc',
  left: '←',
  right: '→',
};
const MAC_KEY_CAPS: Record<string, string> = { ...KEY_CAPS, mod: '⌘', shift: '⇧', alt: '⌥' };

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'metaKey' | 'ctrlKey' | 'shiftKey' | 'altKey'>;

/** A hotkey is written like "mod+shift+a", where "mod" is Command on macOS and Control elsewhere. */
export function matchesHotkey(event: KeyPress, hotkey: string): boolean {
  const parts = hotkey.toLowerCase().split('+');
  const key = parts.at(-1) ?? '';
  const code = PHYSICAL_KEYS[key];
  const keyMatches = code
    ? event.code === code
    : event.key.toLowerCase() === key || event.code.toLowerCase() === `key${key}`;
  return (
    keyMatches &&
    (isMac() ? event.metaKey : event.ctrlKey) === parts.includes('mod') &&
    event.shiftKey === parts.includes('shift') &&
    event.altKey === parts.includes('alt')
  );
}

export function hotkeyCaps(hotkey: string): string[] {
  const caps = isMac() ? MAC_KEY_CAPS : KEY_CAPS;
  return hotkey
    .toLowerCase()
    .split('+')
    .map((part) => caps[part] ?? part.toUpperCase());
}

export function formatHotkey(hotkey: string): string {
  return hotkeyCaps(hotkey).join(isMac() ? '' : '+');
}
