import type { Node, Parent } from 'mdast';

const CODE = ['code', 'inlineCode'];
/** For a piece of code. The parser lets no text hold it either. */
const STAND_IN = '\0';

const codeIn = (node: Node | Parent): Node[] =>
  CODE.includes(node.type) ? [node] : 'children' in node ? node.children.flatMap(codeIn) : [];

/** All code has one of these, so most texts are parsed only once. */
const CODE_SIGN = /`|~~~| {4}|\t/;

/** Changes the text of a document, but not what its parser takes for code. */
export function changeOutsideCode(
  text: string,
  parse: (text: string) => Node,
  change: (text: string) => string,
): string {
  if (!CODE_SIGN.test(text)) return change(text);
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
  return change(words).replaceAll(STAND_IN, () => code.shift() ?? '');
}
