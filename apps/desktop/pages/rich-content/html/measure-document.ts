export interface DocumentSize {
  width: number;
  height: number;
}

function appendStyle(element: Element, style: string): () => void {
  const original = element.getAttribute('style');
  element.setAttribute('style', `${original ?? ''};${style}`);
  return () =>
    original === null ? element.removeAttribute('style') : element.setAttribute('style', original);
}

/** The size of a document's content when nothing stretches it. The document is left as it was. */
export function measureDocument({ documentElement, body }: Document): DocumentSize | undefined {
  if (!body) return undefined;
  const restorers = [
    appendStyle(documentElement, 'overflow:hidden'),
    appendStyle(body, 'overflow:hidden;width:fit-content'),
  ];
  // Without the body's margins, a frame of this size would still wrap and scroll a little.
  const style = getComputedStyle(body);
  const margin = (side: string) => Number.parseFloat(style.getPropertyValue(`margin-${side}`)) || 0;
  // The browser rounds both, down as well.
  const size = {
    width: body.scrollWidth + 1 + margin('left') + margin('right'),
    height: body.scrollHeight + 1 + margin('top') + margin('bottom'),
  };
  for (const restore of restorers) restore();
  return size;
}
