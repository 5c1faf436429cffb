import { appToast } from '../ui/app-toast';
import { selectWholeCells } from './table/copied-cells';

type Undo = () => void;
type Draw = (selected: Range) => Undo;

const drawings = new Set<Draw>();

/** Draws what is selected as other programs take it, for as long as it is copied. The result ends that. */
export function drawWhileCopied(draw: Draw): Undo {
  drawings.add(draw);
  return () => void drawings.delete(draw);
}

/** Whether something selected that was far from the view is still being drawn. */
const isLoading = (selected: Range) =>
  [...document.querySelectorAll('[data-loading]')].some((block) => selected.intersectsNode(block));

/** The result puts it back. A field has a selection of its own, without which nothing can be typed there. */
function keepSelection(selection: Selection): Undo {
  const { anchorNode, anchorOffset, focusNode, focusOffset, isCollapsed } = selection;
  const field = document.activeElement;
  if (isCollapsed && (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) {
    const { selectionStart, selectionEnd } = field;
    if (selectionStart !== null) return () => field.setSelectionRange(selectionStart, selectionEnd);
  }
  return () =>
    anchorNode && focusNode && selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
}

/** Once copied, it is selected as before, or another copy would be of something else. */
function copyDrawn(selection: Selection, selected: Range): boolean {
  const putBack = keepSelection(selection);
  selection.removeAllRanges();
  selection.addRange(selected);
  const undos = [
    putBack,
    selectWholeCells(selection),
    ...[...drawings].map((draw) => draw(selection.getRangeAt(0))),
  ].reverse();
  function undo(): void {
    for (const each of undos) each();
  }
  document.removeEventListener('copy', copySelection);
  // Before anything else can draw the page anew.
  const isCopied = document.execCommand('copy');
  document.addEventListener('copy', copySelection);
  if (isCopied) undo();
  // Chromium refuses it to a menu that was open for five seconds, and copies once this event is over.
  else setTimeout(undo);
  return isCopied;
}

/** The browser lets a page copy for five seconds after a key or a click. */
const MAX_WAIT_MS = 4000;

let nextTry = 0;

/** Meanwhile the user may have gone on to where they want to paste it. */
function copyOnceDrawn(
  selection: Selection,
  selected: Range,
  latest = performance.now() + MAX_WAIT_MS,
): void {
  if (isLoading(selected) && performance.now() < latest) {
    nextTry = requestAnimationFrame(() => copyOnceDrawn(selection, selected, latest));
    return;
  }
  const isComplete = !isLoading(selected);
  const isCopied = copyDrawn(selection, selected);
  if (!isCopied || !isComplete)
    appToast.warning('Some of what you copied was still loading', {
      description: 'It is missing from the copy. Copy it again in a moment.',
    });
}

/** What is copied last is what the user wants to paste. */
const giveUpEarlierCopy = () => cancelAnimationFrame(nextTry);

/** Fields and editors copy by themselves: what is selected in a field is nothing to the page, and editors handle the event. */
function copySelection(event: ClipboardEvent): void {
  const selection = getSelection();
  if (!selection || selection.isCollapsed || event.defaultPrevented) return;
  const selected = selection.getRangeAt(0).cloneRange();
  if (navigator.userActivation.isActive && isLoading(selected)) {
    event.preventDefault();
    copyOnceDrawn(selection, selected);
  } else if (copyDrawn(selection, selected)) event.preventDefault();
}

document.addEventListener('copy', copySelection);
for (const type of ['copy', 'cut']) document.addEventListener(type, giveUpEarlierCopy, { capture: true });
