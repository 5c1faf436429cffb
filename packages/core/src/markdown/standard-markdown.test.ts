/*
 * Runs messages through inMailMarkdown and judges the result in two ways: by the page that
 * react-markdown with plain GFM makes of it, and by the exact text that goes out. The first shows
 * that words and lines survive a reader without the extra plugins, the second that backslashes
 * stay only where they are needed.
 */
import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import Markdown from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { expect, test } from 'vitest';
import { inMailMarkdown } from './standard-markdown';

test.each([
  ['Best regards,\nAda\\\\\nEngines  \nLtd', 'Best regards,|Ada\\|Engines|Ltd'],
  [
    'Hi <name>, `<b>\nx`, List<T> <!-- -->',
    'Hi &lt;name&gt;, <code>&lt;b&gt; x</code>, List&lt;T&gt; &lt;!-- --&gt;',
  ],
  ['Bo <bo@a.example>', 'Bo <a href="mailto:bo@a.example">bo@a.example</a>'],
  ['[Anna]: yes\n[Bo]: no', '[Anna]: yes|[Bo]: no'],
  ['Ask [Anna].\n\n[Anna]: yes (all)', 'Ask [Anna].</p>\n<p>[Anna]: yes (all)'],
  ['Wie geht\\`s, <Bo>?\r\nGibt\\`s was', 'Wie geht`s, &lt;Bo&gt;?|Gibt`s was'],
  [
    'The [plan] is on.\n\n[plan]: https://a.example',
    'The [plan] is on.</p>\n<p>[plan]: <a href="https://a.example">https://a.example</a>',
  ],
  ['So $$\\{a_1, a_2\\}$$ holds', 'So $$\\{a_1, a_2\\}$$ holds'],
  ['15. Februar: *frei*\n1. April', '15.Februar: <em>frei</em>|1.April'],
  ['Ich (____) 2010 (____) da.\n\n____\nAda', 'Ich (____) 2010 (____) da.</p>\n<p>____|Ada'],
])('whoever reads the mail %j sees each line and word', (message, shown) => {
  const read = (text: string) =>
    renderToStaticMarkup(createElement(Markdown, { remarkPlugins: [remarkGfm] }, text))
      .replace(/<br\/>\n/g, '|')
      .replaceAll('\u00a0', '');
  const sent = inMailMarkdown(message);
  expect(read(sent)).toBe(`<p>${shown}</p>`);
  // What was sent must come out unchanged when put through again, so escapes and breaks cannot
  // pile up.
  expect(inMailMarkdown(sent)).toBe(sent);
});

// Both stars in 2\*3\*4 keep their backslashes, or the 3 would turn slanted.
test('a table is written so that all readers know it', () => {
  const table = '| a | b |\n| --- | --- |\n| 2\\*3\\*4 | 2 \\| 3 |';
  expect(inMailMarkdown('|a|b|\n|-|-|\n|2\\*3\\*4|2 \\| 3 |')).toBe(table);
});

// A lone star loses its backslash, but "\~2\~" keeps both, since plain GFM strikes out words
// between single tildes.
test.each([
  ['\\+ 1 point\n\n15\\. Mai\n\n> \\- 2', '+\u00a01 point\n\n15.\u00a0Mai\n\n> -\u00a02'],
  ['Mugs £9.95*, (____) pcs, 2\\*3 [1] = R\\&D', 'Mugs £9.95*, (____) pcs, 2*3 [1] = R&D'],
  ['**「重点」**は**注意：**请', '「**重点**」は**注意**：请'],
  ['- 15. Mai\n- 1. June', '- 15.\u00a0Mai\n- 1.\u00a0June'],
  ['```\n\\- a\n\nb\n```', '```\n\\- a\n\nb\n```'],
  ['Liebe Schüler\\*innen <Name>, \\~2\\~ Std.', 'Liebe Schüler*innen \\<Name>, \\~2\\~ Std.'],
])('the mail %j has backslashes only where any reader needs them', (message, sent) =>
  expect(inMailMarkdown(message)).toBe(sent),
);

test('a mail that all read alike goes out as it was written, but for the blanks that end a line', () => {
  const mail =
    'Hi Bo,\n\n5 * 3 [draft] R&D_v2 at ~5 <= 6:\n\n- see https://a.example/a_b?c=1\n- C:\\Users\\ada\n\n| a | b |\n| --- | --- |\n| 1 | 2 |';
  expect(inMailMarkdown(mail)).toBe(mail);
  // Without the two blanks, plain Markdown would join both lines into one.
  expect(inMailMarkdown('R&D [draft] | ~5\nAda')).toBe('R&D [draft] | ~5  \nAda');
});
