/*
 * Small questions about typing: whether a key press writes a character, and whether a field takes
 * text, holds some or has some selected.
 */
import { isMac } from '../platform/is-mac';

type KeyPress = Pick<KeyboardEvent, 'key' | 'metaKey' | 'ctrlKey' | 'altKey'>;

/** On a Mac, Option writes signs, too, such as "@" and "€" on many keyboards. */
export function writesCharacter({ key, metaKey, ctrlKey, altKey }: KeyPress): boolean {
  // Named keys such as "Enter" are longer than one character; the `u` flag lets a character made
  // of two code units count as one.
  return /^.$/u.test(key) && !metaKey && !ctrlKey && (!altKey || isMac());
}

function isTextControl(target: unknown): target is HTMLInputElement | HTMLTextAreaElement {
  return target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
}

export function isTypingTarget(target: EventTarget | null): boolean {
  return isTextControl(target) || (target instanceof HTMLElement && target.isContentEditable);
}

export function holdsText(field: Element | null): boolean {
  const text = isTextControl(field) ? field.value : field?.textContent;
  // Spaces and line breaks alone count as no text.
  return isTypingTarget(field) && Boolean(text?.trim());
}

export function hasTextSelection(field: EventTarget | null): boolean {
  // A text control keeps its own selection. Input types without one give null twice, which reads
  // as nothing selected.
  if (isTextControl(field)) return field.selectionStart !== field.selectionEnd;
  return document.getSelection()?.isCollapsed === false;
}
