/*
 * Checks that cutting a text changes neither its characters nor its meaning: the parts are
 * rendered one by one, and their joined HTML is compared with that of the whole text.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import Markdown from 'react-markdown';
import rehypeRaw from 'rehype-raw';
import remarkGfm from 'remark-gfm';
import remarkMath from 'remark-math';
import { expect, test } from 'vitest';
import { splitMarkdown } from './split-markdown';

/**
 * Parts are joined with one line break, so runs of them before a tag are reduced to one on both
 * sides of the comparison.
 */
const toHtml = (text: string) =>
  renderToStaticMarkup(
    <Markdown remarkPlugins={[remarkGfm, remarkMath]} rehypePlugins={[rehypeRaw]}>
      {text}
    </Markdown>,
  )
    .replace(/\n+(?=<)/g, '\n')
    .trim();

/**
 * 80 times 31 characters less the trimmed space is 2479, well above the length at which a cut is
 * allowed.
 */
const LONG = 'A sentence of six short words. '.repeat(80).trim();

test.each([
  ['a loose list', `1. one\n\n   more\n\n2. two\n\n${LONG}\n\n3. three`],
  ['a fence', `\`\`\`js\na\n\nb\n\n~~~\n\nc\n\`\`\``],
  ['a fence in an item', `- a\n\n  \`\`\`\n  b\n\n  c\n\n- d`],
  ['a fence that ends a list', `1. a\n  ~~~\nb\n\n# c\n~~~`],
  ['a longer fence', `\`\`\`\`md\n\`\`\`\n\na\n\`\`\`\n\n\`\`\`\``],
  ['a formula', '$$\na\n\nb\n$$'],
  ['indented code', '    a\n\n    b'],
  ['HTML', `<details>\n\n${LONG}\n\n</details>`],
  ['a comment', `<!-- a\n\n${LONG}\n\nb -->`],
  ['tags in code, and unknown ones', 'Use `<div>` and List<String>.<br>'],
  ['a definition', `[b][a]\n\n${LONG}\n\n[a]: https://example.com`],
])('%s means the same in parts', (_name, blocks) => {
  const text = [LONG, blocks, LONG, blocks, LONG].join('\n\n');
  const parts = splitMarkdown(text);
  expect(parts.join('')).toBe(text);
  expect(parts.map(toHtml).join('\n')).toBe(toHtml(text));
});

test('a text is cut as it grows, and keeps its earlier parts', () => {
  const text = Array(9).fill(LONG).join('\n\n');
  const parts = splitMarkdown(text);
  expect(parts).toHaveLength(9);
  // Half of the 22327 characters ends inside the fifth paragraph, so the first four parts are
  // complete and must already be final.
  expect(splitMarkdown(text.slice(0, text.length / 2)).slice(0, 4)).toEqual(parts.slice(0, 4));
});
