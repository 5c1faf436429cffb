/*
 * Turns shortcut texts such as "ctrl+m" into a parsed form and back, labels them for display, and
 * compares them with key events. Matching, formatting and normalizing all go through the same
 * parser, so they agree on aliases and on the fallback. Which Alt key is down is kept by the
 * caller, who feeds key events to `trackAltSides` and passes the result on to matching or
 * capturing.
 */
import { isMac } from '../platform/is-mac';

export const DEFAULT_DICTATION_SHORTCUT = 'ctrl+m';

type AltRule = 'none' | 'any' | 'left' | 'right';

interface ParsedDictationShortcut {
  key: string;
  ctrl: boolean;
  meta: boolean;
  shift: boolean;
  alt: AltRule;
}

/** Which Alt keys are down; a key event does not tell. */
export interface AltSides {
  left: boolean;
  right: boolean;
}

export const NO_ALT_SIDES: AltSides = { left: false, right: false };

/**
 * The empty text for `none` is dropped when the parts are joined; the others are spellings that
 * the parser reads back.
 */
const ALT_TOKENS = { none: '', any: 'alt', left: 'alt-left', right: 'alt-right' };
const PUNCTUATION_CODES = new Map(
  Object.entries({
    Comma: ',',
    Period: '.',
    Slash: '/',
    Semicolon: ';',
    Quote: "'",
    Backquote: '`',
    Minus: '-',
    Equal: '=',
    BracketLeft: '[',
    BracketRight: ']',
    Backslash: '\\',
  }),
);
const KEY_LABELS = new Map(
  Object.entries({
    space: 'Space',
    enter: 'Enter',
    escape: 'Esc',
    tab: 'Tab',
    left: '←',
    right: '→',
    up: '↑',
    down: '↓',
  }),
);

/**
 * Brings event names and written names together: "Esc" becomes "escape" and "ArrowLeft" becomes
 * "left".
 */
function normalizeKeyToken(token: string): string {
  const name = token.toLowerCase();
  if (name === ' ') return 'space';
  return name === 'esc' ? 'escape' : name.replace(/^arrow(?=left|right|up|down)/, '');
}

/** Letters, digits and punctuation go by their position, whatever the keyboard layout. */
function keyNameFromEvent({ code, key }: KeyboardEvent): string {
  // `KeyM` gives "m" even where Option makes the key type another character. Keys outside these
  // tables, such as F5, go by `key`.
  const name =
    /^(?:Key|Digit)(.)$/.exec(code)?.[1] ?? PUNCTUATION_CODES.get(code) ?? (code === 'Space' ? 'space' : key);
  return normalizeKeyToken(name);
}

/**
 * "Ctrl + Shift + M" gives ctrl, shift and the key "m". If several plain keys are named, the last
 * one wins.
 */
function parseDictationShortcut(spec = ''): ParsedDictationShortcut {
  const parsed: ParsedDictationShortcut = { key: '', ctrl: false, meta: false, shift: false, alt: 'none' };
  for (const token of spec
    .toLowerCase()
    .split('+')
    .map((part) => part.trim())) {
    // Resolved for the current platform, so a normalized text holds `meta` or `ctrl` and no longer
    // `mod`.
    if (token === 'mod') parsed[isMac() ? 'meta' : 'ctrl'] = true;
    else if (/^(ctrl|control)$/.test(token)) parsed.ctrl = true;
    else if (/^(meta|cmd|command)$/.test(token)) parsed.meta = true;
    else if (token === 'shift') parsed.shift = true;
    else if (/^(alt|option)$/.test(token)) parsed.alt = 'any';
    else if (/^((alt|option)-(left|right)|(left|right)-(alt|option))$/.test(token))
      parsed.alt = token.includes('left') ? 'left' : 'right';
    else if (token) parsed.key = normalizeKeyToken(token);
  }
  // Modifiers alone are no shortcut, so "ctrl+shift" becomes the default as a whole. The default
  // must name a key, or this call would not end.
  return parsed.key ? parsed : parseDictationShortcut(DEFAULT_DICTATION_SHORTCUT);
}

/**
 * The fixed order gives equal shortcuts equal texts: "Shift+Ctrl+M" and "ctrl+shift+m" both become
 * "ctrl+shift+m".
 */
function serializeDictationShortcut({ meta, ctrl, alt, shift, key }: ParsedDictationShortcut): string {
  return [meta && 'meta', ctrl && 'ctrl', ALT_TOKENS[alt], shift && 'shift', key].filter(Boolean).join('+');
}

export function normalizeDictationShortcut(spec: string | undefined): string {
  return serializeDictationShortcut(parseDictationShortcut(spec));
}

export function formatDictationShortcut(spec: string | undefined): string {
  const { meta, ctrl, alt, shift, key } = parseDictationShortcut(spec);
  const names = isMac()
    ? { meta: '⌘', ctrl: '^', alt: '⌥', shift: '⇧' }
    : { meta: 'Meta', ctrl: 'Ctrl', alt: 'Alt', shift: 'Shift' };
  // Off the Mac, "ctrl+alt-left+m" reads "Ctrl + Left Alt + M".
  const altName = { none: '', any: names.alt, left: `Left ${names.alt}`, right: `Right ${names.alt}` }[alt];
  return [
    meta && names.meta,
    ctrl && names.ctrl,
    altName,
    shift && names.shift,
    KEY_LABELS.get(key) ?? key.toUpperCase(),
  ]
    .filter(Boolean)
    .join(' + ');
}

/**
 * Must see both presses and releases, and before the same event is matched. It returns a new
 * object on a change, so the shared `NO_ALT_SIDES` is not altered.
 */
export function trackAltSides(sides: AltSides, { code, type }: KeyboardEvent): AltSides {
  if (code !== 'AltLeft' && code !== 'AltRight') return sides;
  return { ...sides, [code === 'AltLeft' ? 'left' : 'right']: type === 'keydown' };
}

/** AltGr reports Control as well as Alt, though nobody pressed Control. */
function isControlDown(event: KeyboardEvent): boolean {
  return event.ctrlKey && !event.getModifierState('AltGraph');
}

function fitsAlt(rule: AltRule, isDown: boolean, sides: AltSides): boolean {
  // With the rule `left`, a known right Alt alone does not fit, while both together do.
  if (rule === 'none') return !isDown;
  // No side is known when Alt went down before the window had the focus.
  return isDown && (rule === 'any' || sides[rule] || !(sides.left || sides.right));
}

export function matchesDictationShortcut(
  event: KeyboardEvent,
  spec: string | undefined,
  sides: AltSides,
): boolean {
  const { key, ctrl, meta, shift, alt } = parseDictationShortcut(spec);
  // The modifiers must match exactly, so "ctrl+m" does not fire on Ctrl+Shift+M. Repeats are
  // refused, so a key held down matches once.
  return (
    !event.repeat &&
    keyNameFromEvent(event) === key &&
    isControlDown(event) === ctrl &&
    event.metaKey === meta &&
    event.shiftKey === shift &&
    fitsAlt(alt, event.altKey, sides)
  );
}

/** The shortcut that a key press stands for; nothing while only modifiers are down. */
export function captureDictationShortcut(
  event: KeyboardEvent,
  { left, right }: AltSides,
): string | undefined {
  const key = keyNameFromEvent(event);
  // Tested by `code`, so a modifier is recognised whatever name the layout gives it in `key`.
  if (!key || /^(Shift|Control|Meta|Alt)(Left|Right)$/.test(event.code)) return undefined;
  const oneSide = left ? 'left' : 'right';
  // Equal sides mean both are down or neither is known, and then either Alt will do. With just the
  // right one down the result is "alt-right".
  const side = left === right ? 'any' : oneSide;
  return serializeDictationShortcut({
    key,
    ctrl: isControlDown(event),
    meta: event.metaKey,
    shift: event.shiftKey,
    alt: event.altKey ? side : 'none',
  });
}
