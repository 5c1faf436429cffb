import { drawWhileCopied } from '../draw-while-copied';

function closest(node: Node, selector: string): Element | null | undefined {
  return (node instanceof Element ? node : node.parentElement)?.closest(selector);
}

/** A formula stands in the page twice, for the eye and for the ear. It is copied once and whole, as its TeX. */
drawWhileCopied((range) => {
  const [first, last] = [range.startContainer, range.endContainer].map((node) => closest(node, '.katex'));
  if (first) range.setStartBefore(first);
  // What the eye sees comes last.
  if (last && closest(range.endContainer, '.katex-mathml')) range.setEndBefore(last);
  else if (last) range.setEndAfter(last);

  const formulas = [...document.querySelectorAll('.katex')].filter((formula) =>
    range.intersectsNode(formula),
  );
  if (formulas.length === 0) return () => undefined;
  const { startContainer, startOffset, endContainer, endOffset } = range;
  const sources = formulas.map((formula) => formula.querySelector('annotation')?.textContent ?? '');
  const texts = sources.map((tex) => document.createTextNode(tex));
  function swap(shown: ChildNode[], wanted: ChildNode[]): void {
    for (const [index, node] of shown.entries()) node.replaceWith(wanted[index] ?? '');
    getSelection()?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
  }
  swap(formulas, texts);
  return () => swap(texts, formulas);
});
