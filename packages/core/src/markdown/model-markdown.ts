import type { Node } from 'mdast';
import { withWholeFileLinks } from './file-links';
import { withDollarMath } from './math-delimiters';
import { changeOutsideCode } from './outside-code';
import { inMarkdown } from './own-marks';
import { showBarsOfMath } from './table-cells';

const inOneForm = (text: string) => inMarkdown(withWholeFileLinks(withDollarMath(text)));

interface Processor {
  parser?: (text: string, file: never) => Node;
}

/**
 * Models also write math and links to files in ways that Markdown has not. Outside what the parser takes for code, they are
 * put in its own way, and the text is parsed again.
 */
export function withModelMarkdown(this: Processor): void {
  const { parser } = this;
  if (!parser) return;
  this.parser = (text, file) => {
    /** Whoever looks up a place of the tree finds it there. */
    const parse = (source: string) => parser(source, Object.assign(file, { value: source }));
    let tree: Node | undefined;
    const known = changeOutsideCode(text, (source) => (tree = parse(source)), inOneForm);
    if (!tree || known !== text || text.includes('$$')) tree = parse(known);
    showBarsOfMath(tree);
    return tree;
  };
}
