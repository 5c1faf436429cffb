/** The outermost box that scrolls around a place, or its whole dialog. Nothing where another dialog covers it. */
function paneAround(place: Node | null | undefined): Element | null | undefined {
  const start = place instanceof Element ? place : place?.parentElement;
  if (start?.closest('[data-aria-hidden]')) return null;
  let pane: Element | undefined;
  for (let element = start; element; element = element.parentElement)
    if (/auto|scroll/.test(getComputedStyle(element).overflowY) && !element.matches('[contenteditable]'))
      pane = element;
  return pane ?? start?.closest('[role="dialog"]');
}

/**
 * "All" is what scrolls together where the user is, or else in the middle of the window: the conversation, a document, a
 * dialog. The browser would take the whole window, with what a dialog covers, and then copy nothing if that ends in an editor.
 */
export function keepSelectAllInPane(page = document): () => void {
  function handleSelectStart(event: Event): void {
    // The pointer starts a selection in a text, and an editor has its own.
    if (event.target !== page.body) return;
    const middle = page.elementFromPoint(innerWidth / 2, innerHeight / 2);
    const places = [page.activeElement, page.getSelection()?.focusNode, middle];
    const pane = places.map(paneAround).find(Boolean) ?? page.querySelector('main');
    if (!pane) return;
    event.preventDefault();
    page.getSelection()?.selectAllChildren(pane);
  }
  page.addEventListener('selectstart', handleSelectStart);
  return () => page.removeEventListener('selectstart', handleSelectStart);
}
