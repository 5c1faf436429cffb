/**
 * Spread onto an element that handles Escape itself (a rename field, the find bar). The shortcut listener sees
 * every key first, and leaves Escape alone while the focus is in such an element.
 */
export const ownsEscape = { 'data-owns-escape': '' };

export function isInEscapeOwner(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('[data-owns-escape]') !== null;
}
