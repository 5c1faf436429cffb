import { TEXT } from './stray-press';

type PressBeside = CustomEvent<{ originalEvent: PointerEvent }>;

/** What closes the menu or dialog, unless that refuses. */
let pressBeside: PressBeside | undefined;

function putCaretAt({ clientX, clientY }: PointerEvent): boolean {
  const field = document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>(TEXT);
  if (!field) return false;
  field.focus({ preventScroll: true });
  const place = document.caretPositionFromPoint(clientX, clientY);
  if (place && field instanceof HTMLTextAreaElement) field.setSelectionRange(place.offset, place.offset);
  else if (place && field.isContentEditable)
    document.getSelection()?.collapse(place.offsetNode, place.offset);
  return true;
}

/**
 * Props for the content of a menu or dialog. The press beside it that closes it is kept from the page. Yet who has pressed a
 * text writes there next, and neither in the text before nor on the button that opened the menu, which could take their words
 * for a choice. `onCloseAutoFocus` is for any other end.
 */
export function writeWherePressed(onCloseAutoFocus?: (event: Event) => void) {
  return {
    onPointerDownOutside(event: PressBeside): void {
      pressBeside = event;
    },
    onCloseAutoFocus(event: Event): void {
      const press = pressBeside;
      pressBeside = undefined;
      const hasPressedText = press && !press.defaultPrevented && putCaretAt(press.detail.originalEvent);
      // A hotkey can lead to a text while the menu still fades out.
      if (hasPressedText || document.activeElement?.closest(TEXT)) event.preventDefault();
      if (!hasPressedText) onCloseAutoFocus?.(event);
    },
  };
}
