/*
 * Takes the files out of a paste and sends them on as a window event, unless a dialog or menu is
 * open or the user is in a text field.
 */
import { isTypingTarget } from './typing';

export const PASTE_FILES_EVENT = 'tarnovel:paste-files';

declare global {
  interface WindowEventMap {
    [PASTE_FILES_EVENT]: CustomEvent<{ files: File[] }>;
  }
}

export function getClipboardFiles(clipboard: DataTransfer | null): File[] {
  if (!clipboard) return [];
  if (clipboard.files.length > 0) return [...clipboard.files];
  // String items, and file items that yield no file, turn into empty arrays, which `flatMap`
  // drops.
  return [...clipboard.items].flatMap((item) => (item.kind === 'file' && item.getAsFile()) || []);
}

/** Hands files that were pasted outside any text field to the composer. */
export function forwardPastedFiles(event: ClipboardEvent): void {
  if (document.querySelector('[role="dialog"], [role="alertdialog"], [role="menu"]')) return;
  const files = getClipboardFiles(event.clipboardData);
  if (files.length === 0 || isTypingTarget(document.activeElement)) return;
  event.preventDefault();
  window.dispatchEvent(new CustomEvent(PASTE_FILES_EVENT, { detail: { files } }));
}
