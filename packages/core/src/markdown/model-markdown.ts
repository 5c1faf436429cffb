import type { Node, Parent } from 'mdast';
import { withMarksOutsideBold } from './bold-marks';
import { withWholeFileLinks } from './file-links';
import { withDollarMath } from './math-delimiters';
import { withWholeCells } from './table-cells';

const CODE = ['code', 'inlineCode'];
/** For a piece of code. The parser lets no text hold it either. */
const STAND_IN = '\0';

const codeIn = (node: Node | Parent): Node[] =>
  CODE.includes(node.type) ? [node] : 'children' in node ? node.children.flatMap(codeIn) : [];

/** All code has one of these, so most texts are parsed only once. */
const CODE_SIGN = /`|~~~| {4}|\t/;

const inMarkdown = (text: string) =>
  withMarksOutsideBold(withWholeCells(withWholeFileLinks(withDollarMath(text))));

interface Processor {
  parser?: (text: string, file: never) => Node;
}

/**
 * Models write math, bold words, bars in a cell and paths in a link in ways that Markdown has not. Outside what the
 * parser takes for code, they are put in its own way, and the text is parsed again.
 */
export function withModelMarkdown(this: Processor): void {
  const { parser } = this;
  if (!parser) return;
  this.parser = (text, file) => {
    /** Whoever looks up a place of the tree finds it there. */
    const parse = (source: string) => parser(source, Object.assign(file, { value: source }));
    if (!CODE_SIGN.test(text)) return parse(inMarkdown(text));
    // What is math is not known yet.
    const tree = parse(text.replaceAll('$$', 'xx'));
    const written = text.replaceAll(STAND_IN, '\ufffd');
    const code: string[] = [];
    let words = '';
    let end = 0;
    for (const { position } of codeIn(tree)) {
      const from = position?.start.offset ?? end;
      words += written.slice(end, from) + STAND_IN;
      end = position?.end.offset ?? from;
      code.push(written.slice(from, end));
    }
    words += written.slice(end);
    const known = inMarkdown(words);
    if (known === words && !text.includes('$$')) return tree;
    const whole = known.replaceAll(STAND_IN, () => code.shift() ?? '');
    return parse(whole);
  };
}
