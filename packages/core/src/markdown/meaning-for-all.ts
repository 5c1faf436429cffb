import type { Root } from 'mdast';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';

const anyReader = unified().use(remarkParse).use(remarkGfm).freeze();

/** The same for every way to write the same text. */
export const meaningOf = (tree: Root) =>
  JSON.stringify(tree, (key, value) => {
    if (key === 'children') return value.filter((node: { value?: string }) => node.value !== '');
    return key === 'position' ? undefined : value;
  });

/** What any reader of Markdown takes from a text, whether or not it knows what ours does. */
export const meaningForAll = (text: string) => meaningOf(anyReader.parse(text));
