import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import Markdown from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { expect, test } from 'vitest';
import { inMailMarkdown, inStandardMarkdown } from './standard-markdown';

test.each([
  [
    '**注意：**请看**第二条**，**「保证金」**不退。',
    '<b>注意</b>：请看<b>第二条</b>，「<b>保证金</b>」不退。',
  ],
  ['契約の**「保証金」**は返還されない。', '契約の「<b>保証金</b>」は返還されない。'],
  ['**보증금(Deposit)**은 반환', '<b>보증금(Deposit</b>)은 반환'],
  ['ה**"פיקדון"** חשוב', 'ה&quot;<b>פיקדון</b>&quot; חשוב'],
  ['**Hinweis:** „Kaution“, **「条」**。', '<b>Hinweis:</b> „Kaution“, <b>「条」</b>。'],
  ['a**(b+c) + d**(e) and f(**a,**b) 条', 'a**(b+c) + d**(e) and f(**a,**b) 条'],
  ['`请**「x」**是` \\*\\*「x」**是', '<code>请**「x」**是</code> **「x」**是'],
  ['60*40*40 cm, 2**3**4, n*(n+1)*2 and `2*3*4`', '60*40*40 cm, 2**3**4, n*(n+1)*2 and <code>2*3*4</code>'],
  [
    '5~10 days, or 20~30: https://a.example/~a/2*3*4/~b',
    '5~10 days, or 20~30: <a href="https://a.example/~a/2*3*4/~b">https://a.example/~a/2*3*4/~b</a>',
  ],
  ['5~10 days: https://a.example/~a', '5~10 days: <a href="https://a.example/~a">https://a.example/~a</a>'],
  ['**注意&gt;**请 **Danke!**😀', '<b>注意</b>&gt;请 <b>Danke</b>!😀'],
  [
    '~~3%~~8%, may~~, if asked,~~ 5 ~~ 6 `~~3%~~8%`',
    '<del>3%</del>8%, may<del>, if asked,</del> 5 ~~ 6 <code>~~3%~~8%</code>',
  ],
  [
    '\\\\NAS\\Shop\\_New\\, **C:\\my_a b\\.c\\**, D:\\\\_x\\_y, `C:\\_x` or \\_d\\_',
    '\\\\NAS\\Shop\\_New\\, <b>C:\\my_a b\\.c\\</b>, D:\\_x_y, <code>C:\\_x</code> or _d_',
  ],
  [
    'Le _____, la _____, __init__, Haus (____), 2/3 = ___/12 = 12/___ *or* _a_b_',
    'Le _____, la _____, __init__, Haus (____), 2/3 = ___/12 = 12/___ <em>or</em> <em>a_b</em>',
  ],
  ['*.* in ..\\_a\\_b or .\\_c (net).\\*', '*.* in ..\\_a\\_b or .\\_c (net).*'],
  [
    'Siehe „https://a.example/b_c.“ 詳細はhttps://a.example/1をご覧。 انظر https://a.example/2، ثم [a](https://a.example/„b“)',
    'Siehe „<a href="https://a.example/b_c">https://a.example/b_c</a>.“ 詳細は<a href="https://a.example/1">https://a.example/1</a>をご覧。 انظر <a href="https://a.example/2">https://a.example/2</a>، ثم <a href="https://a.example/%E2%80%9Eb%E2%80%9C">a</a>',
  ],
  ['**1**2, c**a**t, Länge*Breite*Höhe and 5*', '<b>1</b>2, c<b>a</b>t, Länge*Breite*Höhe and 5*'],
])('any reader of Markdown shows what is meant in %j', (markdown, shown) => {
  const html = renderToStaticMarkup(
    createElement(Markdown, { remarkPlugins: [remarkGfm] }, inStandardMarkdown(markdown)),
  );
  expect(html.replaceAll('strong>', 'b>')).toBe(`<p>${shown}</p>`);
});

test.each([
  ['Best regards,\nAda\\\\\nEngines  \nLtd', 'Best regards,|Ada\\|Engines|Ltd'],
  [
    'Hi <name>, `<b>\nx`, List<T> <!-- -->',
    'Hi &lt;name&gt;, <code>&lt;b&gt; x</code>, List&lt;T&gt; &lt;!-- --&gt;',
  ],
  ['Bo <bo@a.example>', 'Bo <a href="mailto:bo@a.example">bo@a.example</a>'],
  ['[Anna]: yes\n[Bo]: no', '[Anna]: yes|[Bo]: no'],
  ['Ask [Anna].\n\n[Anna]: yes (all)', 'Ask [Anna].</p>\n<p>[Anna]: yes (all)'],
  ['Thanks!\n--\nAda\n==', 'Thanks!|--|Ada|=='],
  ['Price (*): 5 €\n(*) net', 'Price (*): 5 €|(*) net'],
  ['Wie geht\\`s, <Bo>?\r\nGibt\\`s was', 'Wie geht`s, &lt;Bo&gt;?|Gibt`s was'],
  [
    '6 CO<sub>2</sub>, Ca<sup>2+</sup>, x<sup>k</sup> `a<sub>1</sub>`',
    '6 CO₂, Ca²⁺, x&lt;sup&gt;k&lt;/sup&gt; <code>a&lt;sub&gt;1&lt;/sub&gt;</code>',
  ],
  ['C:\\a\\__b__\\*.txt *net, C:\\a[1]_', 'C:\\a\\__b__\\*.txt *net, C:\\a[1]_'],
  ['The [plan] is on.\n\n[plan]: https://a.example', 'The <a href="https://a.example">plan</a> is on.'],
  [
    'Up to 5 [1][2] in [May][m].\n\n[1]: https://a.example\n[2]: /b "B"\n[m]: https://c.example',
    'Up to 5 <a href="https://a.example">[1]</a><a href="/b" title="B">[2]</a> in <a href="https://c.example">May</a>.</p>\n' +
      '<p>[1]: <a href="https://a.example">https://a.example</a>|[2]: /b &quot;B&quot;',
  ],
])('whoever reads the mail %j sees each line and word', (message, shown) => {
  const read = (text: string) =>
    renderToStaticMarkup(createElement(Markdown, { remarkPlugins: [remarkGfm] }, text))
      .replace(/<br\/>\n/g, '|')
      .replaceAll('\u00a0', '');
  const sent = inMailMarkdown(message);
  expect(read(sent)).toBe(`<p>${shown}</p>`);
  expect(inMailMarkdown(sent)).toBe(sent);
});

test('a table is written so that all readers know it, and a cell too many goes out with the last one', () => {
  const table = '| a | b |\n| --- | --- |\n| 2\\*3\\*4 | 2 \\| 3 |\n| $$\\|x\\|$$ | 5 |';
  expect(inMailMarkdown('|a|b|\n|-|-|\n|2*3*4|2 | 3 |\n|$$|x|$$|5|')).toBe(table);
});

test.each([
  ['\\+ 1 point\n\n15\\. Mai\n\n> \\- 2', '+\u00a01 point\n\n15.\u00a0Mai\n\n> -\u00a02'],
  ['Mugs £9.95*, (____) pcs\n\n* net', 'Mugs £9.95*, (____) pcs\n\n*\u00a0net'],
  ['```\n\\- a\n\nb\n```', '```\n\\- a\n\nb\n```'],
  [
    'Liebe Schüler*innen, Lehrer*innen <Name>, __init__:\n> 100 €: frei\n~2~ Std. [1] = 5\n--\nAda',
    'Liebe Schüler\\*innen, Lehrer\\*innen \\<Name>, \\_\\_init\\_\\_:  \n\u00a0> 100 €: frei  \n\\~2\\~ Std. [1] = 5  \n--\u00a0  \nAda',
  ],
  ['                Lyon, le 3 mai\n\nMadame,', 'Lyon, le 3 mai\n\nMadame,'],
  ['5 m   2  7.90\n\n____  ____\nSeller', '5 m\u00a0\u00a0 2\u00a0 7.90\n\n____\u00a0 ____  \nSeller'],
  ['[^1]: net\n\n- [Bo]: [yes]', '\u00a0[^1]: net\n\n- \u00a0[Bo]: [yes]'],
  ['\\[1\\]: https://a.example/a_b', '\u00a0[1]: https://a.example/a_b'],
])('the signs and dates typed into the mail %j go out without backslashes', (message, sent) =>
  expect(inMailMarkdown(message)).toBe(sent),
);

test('a mail that all read alike goes out as it was written, but for the blanks that end a line', () => {
  const mail =
    'Hi Bo,\n\n5 * 3 [draft] R&D_v2 at ~5 <= 6:\n\n* see https://a.example/a_b?c=1\n* C:\\Users\\ada\n\n| a | b |\n|--|--|\n| 1 | 2 |';
  expect(inMailMarkdown(mail)).toBe(mail);
  expect(inMailMarkdown('R&D [draft] | ~5\nAda')).toBe('R&D [draft] | ~5  \nAda');
});
