import { isMac } from '../platform/is-mac';

/** The places of the keys that are neither a letter nor a digit. */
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

/**
 * A key is what it types. Its place counts only when it types no Latin letter: on a French keyboard "a" lies where
 * others have "q", and must not quit.
 */
function matchesKey(event: KeyPress, key: string): boolean {
  if (event.key.toLowerCase() === key) return true;
  const places = [PHYSICAL_KEYS[key], `Key${key.toUpperCase()}`, `Digit${key}`];
  return !/^[a-z]$/i.test(event.key) && places.includes(event.code);
}

/** A hotkey is written like "mod+shift+a", where "mod" is Command on macOS and Control elsewhere. */
export function matchesHotkey(event: KeyPress, hotkey: string): boolean {
  const parts = hotkey.toLowerCase().split('+');
  const key = parts.at(-1) ?? '';
  // Many keyboards, such as German ones, type "/" only with Shift.
  const isSign = event.key === key && /^[^a-z\d]$/.test(key);
  return (
    matchesKey(event, key) &&
    (isMac() ? event.metaKey : event.ctrlKey) === parts.includes('mod') &&
    (isSign || event.shiftKey === parts.includes('shift')) &&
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
