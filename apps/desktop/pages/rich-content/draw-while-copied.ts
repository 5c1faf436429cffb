type Undo = () => void;
type Draw = (selected: Range) => Undo;

const drawings = new Set<Draw>();

/** Draws what is selected as other programs take it, for as long as it is copied. The result ends that. */
export function drawWhileCopied(draw: Draw): Undo {
  drawings.add(draw);
  return () => void drawings.delete(draw);
}

/** Fields and editors copy by themselves: what is selected in a field is nothing to the page, and editors handle the event. */
function copySelection(event: ClipboardEvent): void {
  const selection = getSelection();
  if (!selection || selection.isCollapsed || event.defaultPrevented) return;
  const undos = [...drawings].map((draw) => draw(selection.getRangeAt(0))).reverse();
  function undo(): void {
    for (const each of undos) each();
  }
  document.removeEventListener('copy', copySelection);
  // Before anything else can draw the page anew.
  const isCopied = document.execCommand('copy');
  document.addEventListener('copy', copySelection);
  if (isCopied) {
    event.preventDefault();
    undo();
  }
  // Chromium refuses it to a menu that was open for five seconds, and copies once this event is over.
  else setTimeout(undo);
}

document.addEventListener('copy', copySelection);
