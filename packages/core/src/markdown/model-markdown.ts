import type { Node } from 'mdast';
import { withMarksOutsideBold } from './bold-marks';
import { withWholeFileLinks } from './file-links';
import { withDollarMath } from './math-delimiters';
import { changeOutsideCode } from './outside-code';
import { showBarsOfMath, withWholeCells } from './table-cells';
import { withWholePaths } from './windows-paths';

const inMarkdown = (text: string) =>
  withMarksOutsideBold(withWholeCells(withWholePaths(withWholeFileLinks(withDollarMath(text)))));

interface Processor {
  parser?: (text: string, file: never) => Node;
}

/**
 * Models write math, bold words, bars in a cell and paths in ways that Markdown has not. Outside what the parser takes for
 * code, they are put in its own way, and the text is parsed again.
 */
export function withModelMarkdown(this: Processor): void {
  const { parser } = this;
  if (!parser) return;
  this.parser = (text, file) => {
    /** Whoever looks up a place of the tree finds it there. */
    const parse = (source: string) => parser(source, Object.assign(file, { value: source }));
    let tree: Node | undefined;
    const known = changeOutsideCode(text, (source) => (tree = parse(source)), inMarkdown);
    if (!tree || known !== text || text.includes('$$')) tree = parse(known);
    showBarsOfMath(tree);
    return tree;
  };
}
