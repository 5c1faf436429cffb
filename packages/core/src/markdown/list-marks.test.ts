/*
 * Sends Markdown through inMailMarkdown and checks what a plain reader makes of the result. Where
 * a case expects nothing special, the text must come back as written; otherwise it is rendered
 * with react-markdown and reduced to its visible words.
 */
import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import Markdown from 'react-markdown';
import { expect, test } from 'vitest';
import { inMailMarkdown } from './standard-markdown';

/**
 * Markdown would number these on from the first, as 15, 16 and 17.
 */
const DATES = 'Bitte:\n\n15. Februar: Antwort\n1. April: **Miete**\n\n31. Mai: Frist\n\nGruß';

// In the second column "|" stands for a line break or the end of a paragraph, and undefined for
// text that must not change. Points of a tight list run together, as in "Ski18.", because they
// hold no paragraphs. Marks that the list itself draws are missing: "12. - 14. Januar" shows only
// "- 14. Januar".
test.each([
  ['1. Book\n   - a\n\n2. Send\nit\n\nThen\n\n3. Call', undefined],
  ['1. Budget\n   1. Rent\n   2. Pay\n2. Hall', undefined],
  ['- Morning\n  1. Rent\n  2. Pay\n- Noon\n  1. Hall\n# Later\n1. Call', undefined],
  [DATES, 'Bitte:|15. Februar: Antwort|1. April: Miete|31. Mai: Frist|Gruß'],
  ['1. April A\n1. [x] April B', '1. April A|1. [x] April B'],
  ['Quiz:\n+ 2 **right**\n- 1 wrong', 'Quiz:|+ 2 right|- 1 wrong'],
  ['- Isla is sick\n\n+ cheap\n  and near\n* late', '- Isla is sick|+ cheap|and near|* late'],
  ['Marks:\n> 8 points: **A**\n6–8: B\n< 6: C', 'Marks:|&gt; 8 points: A|6–8: B|&lt; 6: C'],
  ['< 6: C\n> 8: A', '&lt; 6: C|&gt; 8: A'],
  ['> 75: A\n\n60-75: B\n\n< 60: C', '&gt; 75: A|60-75: B|&lt; 60: C'],
  ['> Hi,\n> 75 or 80?\n\n> 75?\n\n80', undefined],
  ['Bo writes:\n> 10 people are coming.\n> 4 are ill!\n\n<3 Ada', undefined],
  ['Delivery:\n\n> 100 €: free by 5 p.m.', 'Delivery:|&gt; 100 €: free by 5 p.m.'],
  [
    'Come!\n\n~~~~~~~~ cut here ~~~~~~~~\nI **may** come.\n~~~~~\n\nBye',
    'Come!| ~~~~~~~~ cut here ~~~~~~~~|I may come.| ~~~~~|Bye',
  ],
  ['~~~ sh\nls\n~~~\n\n~~~~~ md\n~~~\n**ls**\n~~~\n~~~~~', undefined],
  ['> 5.2 The price\n> < 6\n\n— Bo', undefined],
  ['Ada writes:\n> “20% more”', undefined],
  ['Free:\n> £100: yes\n50–100: no', 'Free:|&gt; £100: yes|50–100: no'],
  ['Open:\n\n> 30 days: 5\n> EUR 5.000: 6\n> -5 °C', 'Open:|&gt; 30 days: 5|&gt; EUR 5.000: 6|&gt; -5 °C'],
  ['> Friday?\nYes\n> > At 8?\n> No, 9', 'Friday?|Yes|At 8?|No, 9'],
  ['- 12. Januar: **Ski**\n- 18. Januar: Test\n  um 8\n\nBye', '12. Januar: Ski18. Januar: Test|um 8Bye'],
  ['1. + 2. Stunde: Mathe\n3. - 4. Stunde: Sport', '1. + 2. Stunde: Mathe|3. - 4. Stunde: Sport'],
  ['12. - 14. Januar: Ski\n\nBye', '- 14. Januar: SkiBye'],
  ['- Bus:\n  + cheap\n  - jam\n- Rail:\n  + quick\n\nBye', 'Bus:|+ cheap|- jamRail:|+ quickBye'],
  ['Mugs **£9.95***, pots £35*.\n\nBye\n\n* until *May*', 'Mugs £9.95*, pots £35*.|Bye|* until May'],
  ['Stars:\n\n* easy\n** medium\n*** hard', 'Stars:|* easy|** medium|*** hard'],
  ['| Mug | 9* |\n|--|--|\n\n* net', '| Mug | 9* |\n| --- | --- ||* net'],
  ['*Now* 2*3 m:\n\n* a\n  * b\n\nA 4* hotel:\n\n- b\n\n# More\n\n* c\n* d', undefined],
  ['Price: £9\n- £1 off\n- 50%\n= £4', 'Price: £9|- £1 off|- 50%|= £4'],
  ['How many?\n\n15.\n\n*\n\nBye', 'How many?|15. |* |Bye'],
  ['- Fristen:\n\n  15) Mai\n  1) Juni', 'Fristen:|15) Mai|1) Juni'],
])('any reader of Markdown shows the marks of %j', (markdown, shown) => {
  const text = inMailMarkdown(markdown);
  // Two blanks before a line's end are a hard break, which may be added without counting as a
  // change.
  if (!shown) return expect(text.replaceAll('  \n', '\n')).toBe(markdown);
  const html = renderToStaticMarkup(createElement(Markdown, undefined, text));
  // The order matters: breaks and paragraph ends must become "|" before the second step removes
  // the remaining tags.
  const lines = html.replace(/<(?:br\/|\/p)>\n?/g, '|').replace(/<[^>]*>\n?/g, '');
  // No-break spaces vanish before a ">" and count as blanks elsewhere, so that the cases can be
  // typed with ordinary ones. The last paragraph's end accounts for the "|" added to the expected
  // text.
  expect(lines.replace(/\u00a0(?=&gt;)/g, '').replaceAll('\u00a0', ' ')).toBe(`${shown}|`);
});
