import type { Node, Parent } from 'mdast';
import { withWholeFileLinks } from './file-links';
import { withDollarMath } from './math-delimiters';

export const inMarkdown = (text: string) => withWholeFileLinks(withDollarMath(text));

const CODE = ['code', 'inlineCode'];
/** For a piece of code. The parser lets no text hold it either. */
const STAND_IN = '\0';

const codeIn = (node: Node | Parent): Node[] =>
  CODE.includes(node.type) ? [node] : 'children' in node ? node.children.flatMap(codeIn) : [];

interface Processor {
  parser?: (text: string, file: never) => Node;
}

/**
 * Models also write math and links to files in ways that Markdown has not. Outside what the parser takes for code, they
 * are put in its own way, and the text is parsed again.
 */
export function withModelMarkdown(this: Processor): void {
  const { parser } = this;
  if (!parser) return;
  this.parser = (text, file) => {
    if (inMarkdown(text) === text) return parser(text, file);
    const written = text.replaceAll(STAND_IN, '\ufffd');
    const code: string[] = [];
    let words = '';
    let end = 0;
    // What is math is not known yet.
    for (const { position } of codeIn(parser(text.replaceAll('$$', 'xx'), file))) {
      const from = position?.start.offset ?? end;
      words += written.slice(end, from) + STAND_IN;
      end = position?.end.offset ?? from;
      code.push(written.slice(from, end));
    }
    words += written.slice(end);
    return parser(
      inMarkdown(words).replaceAll(STAND_IN, () => code.shift() ?? ''),
      file,
    );
  };
}
