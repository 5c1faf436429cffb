/*
 * Pins down what a reader gets from the Markdown renderer, mainly by comparing `textContent` with
 * the expected words, so that lost or added signs come to light. Without `writtenIn` a text is
 * read as a document, while chat, composer and mail each have their own reading. Clicks go to
 * callbacks that collect what they are given, and link detection and copied HTML are called
 * directly. What loads later is awaited with `findBy` or a poll; the other checks look right after
 * the render.
 */
import { inMailMarkdown } from '@ostral/core/markdown/standard-markdown';
import { fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { PlatformActionsProvider } from '../../platform/platform-actions';
import { render } from '../../ui/render.fixture';
import { markdownToHtml } from './copied-text';
import { MarkdownRenderer } from './markdown-renderer';
import { detectTextLinks } from './text-links';

const draw = (text: string) => render(<MarkdownRenderer>{text}</MarkdownRenderer>).container;

test.each([
  '<script>alert(1)</script>',
  '<iframe srcdoc="<script>alert(1)</script>"></iframe>',
  '<style>body{display:none}</style>',
  '<meta http-equiv="refresh" content="0;url=https://example.com">',
  '<form action="https://example.com"><button>Go</button></form>',
  'A <my-Tag a="1">b</my-Tag> in List<String>',
  'Please quote <Code> from <Table>.',
])('shows %s as text', (html) => {
  // The first check proves that no element was made, the second that no sign was dropped on the
  // way. Either could pass while the other fails.
  const page = draw(html);
  expect(page.querySelector('script, iframe, style, meta, form, button')).toBeNull();
  expect(page.textContent).toBe(html);
});

test('keeps the lines of an address to fill in', () => {
  const page = draw('<Company>\n<Street No.>\n<Town>\n\nDear <Title> <Name>');
  // Three lines have two breaks between them. A `br` adds nothing to `textContent`, so the lines
  // run together there, and the one newline that is expected stands between the two paragraphs.
  expect(page.querySelectorAll('br')).toHaveLength(2);
  expect(page.textContent).toBe('<Company><Street No.><Town>\nDear <Title> <Name>');
});

test('shows what a note says of itself line by line, and no rule as such', () => {
  const note = draw('---\ntitle: May\ntags:\n  - rent\n---\n# Rent\n\nDue.\n\n---\n\nSee: June');
  expect(note.querySelector('code')?.textContent).toBe('title: May\ntags:\n  - rent');
  expect([...note.querySelectorAll('h1, h2')].map(({ textContent }) => textContent)).toEqual(['Rent']);
  // Front matter needs a line such as "key:" directly after the opening dashes. The first text has
  // a blank line there and the second a heading, so both keep their dashes as rules and get no
  // code block.
  for (const ruled of ['---\n\nDue: May\n\n---', '---\n# Rent\n---'])
    expect(draw(ruled).querySelector('code')).toBeNull();
});

test('keeps harmless HTML without its styles, classes and handlers', () => {
  const page = draw(
    '<b class="fixed inset-0" style="color:red" onclick="x()" data-slot="dialog-content">bold</b>',
  );
  // Comparing `outerHTML` catches any attribute that is left, also one that is not in this
  // example's list.
  expect(page.querySelector('b')?.outerHTML).toBe('<b>bold</b>');
});

test('shows each sign and the indentation of what a person typed', () => {
  const typed = [
    'Why is <b>this</b> <!-- note --> gone?',
    '<ul>\n  <li>one</li>\n</ul>\n<!-- end -->',
    'if a:\n    get("https://a.example/")\n    # <i\n    >\n\tc()\n\u00a0d()',
    '  curl \\\n    -s "https://a.example/"  \n  ls',
    '[Anna]: yes',
    'C:\\Users\\_me &amp; &nbsp;',
    'Cash:\n+ 1200.00 sales\n- 45.50 fuel\n===',
    '- 20 stamps\n\t* [ ] paid',
    '15. Februar\n1. April',
    '    - at noon',
    '    Call first',
    'Kind regards\n---\n# 5 on the list\n> 5 people, *net, 3*4 m[^1]',
    '[^1]: see above',
    '$$ fair, $$$ dear',
    '  Wie geht`s,\n  und was gibt`s?',
    '  return *p;\n  /* done */',
    'select count(*), max(*)',
    '"____" sagte er. "____!" rief sie. __init__',
    '~~~~~~~~ cut here ~~~~~~~~\nI **may** come.\n\nAda',
  ];
  const { container } = render(
    <MarkdownRenderer writtenIn="composer">{typed.join('\n\n')}</MarkdownRenderer>,
  );
  // A sign that was read as a list, a heading or a quote would change the number of paragraphs or
  // their text. The last item holds a blank line and must still come out as one paragraph, because
  // its tildes open a fence that nothing closes.
  expect([...container.querySelectorAll('p')].map((line) => line.textContent)).toEqual(typed);
});

test('ends the lines of an answer where the agent ended them, and lets those of a document flow', () => {
  const letter =
    'Voss & Partner\nHafenstr. 3  \n20457 Hamburg\n\n- (a) **late**,\n  (b) unsigned<br>\n(c) void';
  const linesIn = (writtenIn?: 'chat') => {
    const { container } = render(<MarkdownRenderer writtenIn={writtenIn}>{letter}</MarkdownRenderer>);
    // Splitting at the breaks gives one string for each shown line. A newline that is left within
    // a string is one that the browser would show as a blank.
    return [...container.querySelectorAll('p, li')].map(({ innerHTML }) => innerHTML.split(/<br>\s*/));
  };
  const point = '(a) <strong>late</strong>,';
  // The written `<br>` and the line end after it count as one break. Two would leave an empty
  // string between (b) and (c).
  expect(linesIn('chat')).toEqual([
    ['Voss &amp; Partner', 'Hafenstr. 3', '20457 Hamburg'],
    [point, '(b) unsigned', '(c) void'],
  ]);
  // In a document only the two blanks after "Hafenstr. 3" and the written `<br>` end a line. The
  // other line ends stay newlines in the HTML.
  expect(linesIn()).toEqual([
    ['Voss &amp; Partner\nHafenstr. 3', '20457 Hamburg'],
    [`${point}\n(b) unsigned`, '(c) void'],
  ]);
});

test('shows a mail that went out without the backslashes that keep its signs from being markup', () => {
  const mail = 'Due:\n30\\. December, 5\\*3\\*2 <i>pages</i>, $$ or $$\\\nC:\\\\new\n\n15. Februar\n1. April';
  const { container } = render(<MarkdownRenderer writtenIn="mail">{inMailMarkdown(mail)}</MarkdownRenderer>);
  // After the dot of a date stands a no-break space, which looks like a blank but is not equal to
  // one. The backslash that ended the second line was a break, so it is gone, while the doubled
  // one in the path leaves a single one.
  const lines = [
    'Due:',
    '30.\u00a0December, 5*3*2 <i>pages</i>, $$ or $$',
    'C:\\new',
    '15.\u00a0Februar',
    '1.\u00a0April',
  ];
  expect(container.textContent?.split('\n')).toEqual(lines);
});

// The third value is the address that is to be opened where it differs from the written one:
// `total.js:3` loses its ending, while `Season 2025:26` is a name and keeps it.
test.each<[string, string, string?]>([
  ['https://example.com/a', 'url'],
  ['ostral://settings', 'url'],
  ['~/notes/plan.PDF', 'file'],
  ['/home/Jörg/My plan (2).odt', 'file'],
  ['C:\\Users\\ada\\.config\\Makefile', 'file'],
  ['\\\\server\\staff\\_Old plans\\Jörg.docx', 'file'],
  ['docs/plan.docx', 'file'],
  ['Invoice #1042 (2) – is 100% paid?.pdf', 'file'],
  ['docs/Invoice%20%231042.pdf', 'file', 'docs/Invoice #1042.pdf'],
  ['docs/plan.md#costs', 'file', 'docs/plan.md'],
  ['https://example.com/plan.md#costs', 'url'],
  ['total.js:3', 'file', 'total.js'],
  ['/home/ada/Season 2025:26', 'file'],
  ['C:\\src\\total.js:3-9', 'file', 'C:\\src\\total.js'],
  ['http://localhost:3000', 'url'],
  ['example.com', 'url'],
  ['https://a.example/state-\\(type=box\\)', 'url', 'https://a.example/state-(type=box)'],
  ['javascript:alert(1)', 'nothing'],
  ['file:///home/ada/My%20plan.odt', 'file', '/home/ada/My plan.odt'],
  ['file:///C:/Ada/My plan.odt', 'file', 'C:/Ada/My plan.odt'],
  ['file://server/plan.odt', 'url'],
])('a click on a link to %s opens %s and never navigates', (target, kind, address = target) => {
  const opened: string[][] = [];
  render(
    <MarkdownRenderer
      onUrlClick={(url) => opened.push(['url', url])}
      onFileClick={(path) => opened.push(['file', path])}
    >
      {`[link](${target})`}
    </MarkdownRenderer>,
  );
  const link = screen.getByText('link');
  // `MarkdownLink` falls back to the file's path for the title, so the title also tells whether
  // the target was taken for a file.
  expect(link.title).toBe(kind === 'file' ? address : '');
  // `fireEvent.click` answers false when a handler has called `preventDefault`, which is what
  // keeps the window where it is.
  expect(fireEvent.click(link)).toBe(false);
  // The `javascript:` link must come out without a target. `follow` then still prevents the
  // default but has nothing to open, so neither callback is called.
  expect(opened).toEqual(kind === 'nothing' ? [] : [[kind, address]]);
});

test('a link that shows the name of its file leads there, whatever brackets stand in its path', () => {
  const files = ['/a/1) Offers/2) Offer.docx', '/a/b) Plan (new.pdf', 'C:\\Ada\\:)\\c).md', '/a/Plans'];
  const opened: string[] = [];
  // The greedy pattern cuts up to the last slash or backslash, so `/a/1) Offers/2) Offer.docx` is
  // shown as `2) Offer.docx`.
  const links = files.map((path) => `[${path.replace(/^.*[\\/]/, '')}](${path})`);
  render(
    <MarkdownRenderer onFileClick={(path) => opened.push(path)}>
      {`See ${links.join(' and ')} (also under /b/Plans), or [May](/a/May/List.xlsx) (in /a/May).`}
    </MarkdownRenderer>,
  );
  for (const link of screen.getAllByRole('link')) fireEvent.click(link);
  // Every link on the page was clicked, so the paths that stand in plain round brackets,
  // `/b/Plans` and `/a/May`, would turn up here if they had become links or had been drawn into
  // the link before them.
  expect(opened).toEqual([...files, '/a/May/List.xlsx']);
});

test('a picture on disk is read, and stays a link to its file when that fails', async () => {
  const onReadFileDataUrl = async (path: string) => {
    if (path.includes('gone')) throw new Error('No such file');
    return `data:image/png,${path}`;
  };
  render(
    <PlatformActionsProvider actions={{ onReadFileDataUrl }}>
      <MarkdownRenderer>
        {
          '![here](/a/my plot.png) ![drive](C:\\plot.png) ![gone](/gone.png) ![web](https://example.com/a.png) [![linked](/linked.png)](https://example.com)'
        }
      </MarkdownRenderer>
    </PlatformActionsProvider>,
  );
  // Until the file is read, the alt text stands in the link and there is no `img`, so this has to
  // wait. The web picture below needs no reading and is there at once.
  expect(await screen.findByAltText('here')).toHaveProperty('src', 'data:image/png,/a/my plot.png');
  expect(await screen.findByAltText('drive')).toHaveProperty('src', 'data:image/png,C:\\plot.png');
  expect(screen.getByAltText('web')).toHaveProperty('src', 'https://example.com/a.png');
  const linked = await screen.findByAltText('linked');
  // Within a link the picture adds none of its own, so the nearest anchor is the outer one.
  expect(linked.closest('a')?.href).toBe('https://example.com/');
  // A failed read leaves no data URL, so the alt text remains as the words of the link.
  expect(screen.getByRole('link', { name: 'gone' }).querySelector('img')).toBeNull();
});

// Markers that the browser draws are not in `textContent`, so a number that is found here is real
// text. "1. Book" and "1. Send" count as 1 and 2, and `value="2"` in a list of type "a" gives
// "b.", while bullets and the ticked item show no mark.
test.each([
  ['12. Januar: **Ski**\n13. Januar: Test', ['12. Januar: Ski', '13. Januar: Test']],
  [
    '9. Run\n\n   ls\n\n10. # Read\n11. [x] Call\n\n<ol type="a"><li value="2">Go</li></ol>',
    ['9. Run', 'ls', '10. Read', 'Call', 'b. Go'],
  ],
  ['5. Januar: **Wasser**\n12. Januar: Heizung', ['5. Januar: Wasser', '12. Januar: Heizung']],
  ['- 12. Januar: **Ski**\n- 18. Januar: Test', ['12. Januar: Ski', '18. Januar: Test']],
  // What is read as math or a file's path moves the lines.
  [
    '\\(x\\) `y` [a](/b c.md)\n\n- Miete:\n  15. April\n  1. Mai <b>!</b>',
    ['x y a', 'Miete:', '15. April', '1. Mai !'],
  ],
  ['1. Book\n1. Send\n\n+ one\n+ __two__', ['1. Book', '2. Send', 'one', 'two']],
])('the marks in %j are text, to be found and copied', (written, shown) => {
  // No-break spaces are made plain, so that the expected lines can be written with usual blanks.
  const lines = draw(written)
    .textContent?.replaceAll('\u00a0', ' ')
    .split(/\s*\n\s*/);
  expect(lines?.filter(Boolean)).toEqual(shown);
});

// The fence is not indented, so it ends the first list. The second one has to start at 2 and holds
// "3. Send" as well, which makes two lists and not three.
test.each([
  ['5) Rent\n6) Hall', [5]],
  ['1. Run\n\n```sh\nls\n```\n\n2. Read\n   - a\n\n3. Send', [1, 2]],
])('the lists in %j count on from where they were', (written, starts) => {
  expect([...draw(written).querySelectorAll('ol')].map(({ start }) => start)).toEqual(starts);
});

test('two tildes strike out words, and a single one nothing', () => {
  expect(draw('It takes 5~10 minutes and 20~30 ~~more~~.').innerHTML).toContain(
    'It takes 5~10 minutes and 20~30 <del>more</del>.',
  );
});

// `<b and c>` has the form of a real tag, a `b` with two attributes. Read as HTML, it would
// swallow these words and turn the rest bold.
test('leaves nothing out of a comparison', () => {
  const text = 'If a<b and c>d, stop';
  expect(draw(text).textContent).toBe(text);
});

test.each([
  '„_____, bitte!“ – „_____.“ I lived here (_____) 2010 (_____) now: 2/3 = ___/12 = 12/___.',
  'Liebe Kolleg*innen, liebe Student*innen: 2*3*4 = 24, see https://a.example/2*3*4',
])('the gaps and stars stay in %j', (text) => {
  const page = draw(text);
  expect(page.textContent).toBe(text);
  // The first text has no link, hence the empty string. In the second, the address must keep the
  // stars that emphasis would have taken out.
  expect(page.querySelector('a')?.href ?? '').toMatch(/^$|2\*3\*4$/);
});

// By the usual rules, stars that follow a punctuation mark and touch a letter do not close. Text
// without blanks between words, such as `」**は`, would then keep its stars.
test('a mark touches the next Chinese, Japanese or Korean word', () => {
  const words = [...draw('**「重点」**は**注意：**请 *強調*です').querySelectorAll('strong, em')];
  expect(words.map(({ textContent }) => textContent)).toEqual(['「重点」', '注意：', '強調']);
});

test('only links to files take blanks, and code stays as it is written', () => {
  const page = draw('[a](/b "title") and `[x](/a b)`\n\n```\n[x](/a b)\n```');
  expect(page.querySelector('a')?.title).toBe('title');
  expect(page.querySelector('code')?.textContent).toBe('[x](/a b)');
  // Markdown wants angle brackets around an address with blanks, and none of them may show up in
  // the text.
  expect(page.textContent).not.toContain('<');
});

test('a code block is coloured and stays the same element while the text streams', async () => {
  const { container, rerender } = render(<MarkdownRenderer>{'```YML\na: 1'}</MarkdownRenderer>);
  const label = screen.getByText('yaml');
  rerender(
    <MarkdownRenderer onUrlClick={vi.fn()}>
      {'```YML\na: 1\nb: 2\n```\nIt costs $5 or $6, `a\nb`.'}
    </MarkdownRenderer>,
  );
  // The second render brings a longer text, a closed fence and a new callback. The label must be
  // the very same element, which holds because options travel by context and do not change the
  // element map.
  expect(screen.getByText('yaml')).toBe(label);
  // The code span runs over two source lines, but its text has a blank in place of the break, so
  // it stays inline and does not split the paragraph.
  expect(container.querySelector('p')?.textContent).toBe('It costs $5 or $6, a b.');
  await expect
    .poll(() => container.querySelector('[data-trusted-html-source]')?.textContent)
    .toBe('a: 1\nb: 2');
});

test('sections nest, are numbered deepest first, and fold', async () => {
  // Long enough to be parsed in parts.
  const text = `# A\n3. Mai: Ski\n7. Mai: Test\n\n${'word '.repeat(120)}\n\n## B\nunder b\n## C\nunder c`;
  const { container, user } = render(<MarkdownRenderer collapsible>{text}</MarkdownRenderer>);
  // `getByText` throws unless exactly one element matches, so these bare calls are checks too.
  // Each number has to stand in an element of its own.
  screen.getByText(/^3\.\s*$/);
  screen.getByText(/^7\.\s*$/);
  // The section of "# A" holds the other two and gets its number after them: B is 1, C is 2 and A
  // is 3.
  const inner = container.querySelectorAll<HTMLElement>('[data-section-id="section-3"] .markdown-section');
  expect([...inner].map((section) => section.dataset.sectionId)).toEqual(['section-1', 'section-2']);
  await user.click(inner[0]!.querySelector('button')!);
  expect(screen.queryByText('under b')).toBeNull();
  // Folding B takes away what is under its heading, but neither the heading nor the section beside
  // it.
  screen.getByText('B');
  screen.getByText('under c');
});

test('a telephone number is no link, and can be read behind any words', () => {
  const text = 'Ring [+49 30 1234](tel:+49301234) or [**Ada**](tel:+1-555-0100).';
  const { container } = render(<MarkdownRenderer>{text}</MarkdownRenderer>);
  // The first link's words already hold three digits, so the number is not repeated. The second
  // link's content is a bold element without digits, so the number is added without its "tel:".
  expect(container.textContent).toBe('Ring +49 30 1234 or Ada (+1-555-0100).');
  expect(container.querySelector('a')).toBeNull();
});

test('finds addresses and paths in plain text', () => {
  const text = 'See ./src/app.tsx, **https://example.com/a.pdf** or me@example.com.';
  // Slicing the source by `start` and `end` proves that the offsets fit the text as it was
  // written, with the stars around the address left out.
  const links = detectTextLinks(text).map(({ type, url, start, end }) => [type, url, text.slice(start, end)]);
  expect(links).toEqual([
    ['file', './src/app.tsx', './src/app.tsx'],
    ['url', 'https://example.com/a.pdf', 'https://example.com/a.pdf'],
    ['email', 'mailto:me@example.com', 'me@example.com'],
  ]);
});

// Math is expected as its TeX without the delimiters, which is also what `renderMarkdownCode` puts
// up while the typesetter loads. `\(x^2\)` gives `x^2`, but `$n$` keeps its dollars, since single
// ones make no math here.
test.each([
  ['\\(x^2\\) or $$y*z*2$$', 'x^2 or y*z*2'],
  ['For $n$: $\\frac{n}{2}$ or $x^2$', 'For $n$: $\\frac{n}{2}$ or $x^2$'],
  ['$5 in C:\\new, $6 ($A$1, $b_c, $d/$e) or $7^', '$5 in C:\\new, $6 ($A$1, $b_c, $d/$e) or $7^'],
  ['So\n\\[\nz = 1\n+ w\n\\]\nholds.', 'So\nz = 1\n+ w\nholds.'],
  ['A \\[note\\].\n\n\\[a\n\nb\\]', 'A [note].\n[a\nb]'],
  ['So\n$$z = 1 \\\\[4pt]\n+ w$$\nholds, `$$`, $$x$$.', 'So\nz = 1 \\\\[4pt]\n+ w\nholds, $$, x.'],
  ['> $$\n> z\n> $$\n\n- $$\n  y\n  $$', '\nz\n\n\n\ny\n\n'],
  [
    '**$$** Bo ($$), Cy ($$)\nDi: $$\nEd: $$\n$$ fair\n$$$ dear\n\nEnjoy!',
    '$$ Bo ($$), Cy ($$)\nDi: $$\nEd: $$\n$$ fair\n$$$ dear\nEnjoy!',
  ],
])('reads the math in %j', (text, shown) => expect(draw(text).textContent).toBe(shown));

test('leaves code and what a person typed as they were written', () => {
  const lines = ["grep '\\(a\\|b\\)' file", '[x](/a b.md)', '| a |\n|---|\n| `b|c` |'];
  for (const line of lines) {
    const indented = line.replace(/^/gm, '    ');
    // Two ways to write code: a fence of four backticks in a list item, in which the lines of
    // three are content and do not end it, and a block that is indented by four blanks.
    const code = [`- \`\`\`\`md\n  \`\`\`\n${line.replace(/^/gm, '  ')}\n  \`\`\`\n  \`\`\`\``, indented];
    for (const text of code) expect(draw(text).textContent).toContain(line);
  }
  // This line has the signs `\(` and `\)`, which would be math in a document.
  const { container } = render(<MarkdownRenderer writtenIn="composer">{lines[0]!}</MarkdownRenderer>);
  expect(container.textContent).toBe(lines[0]);
});

test.each(['>', '- ', '1. > '])('shows text that is nested too deeply to be parsed as it is: %s', (mark) => {
  const text = `Look:\n${mark.repeat(3000)} deep`;
  // Text that `isTooDeep` rejects goes unparsed into one paragraph, so the marks and the newline
  // after "Look:" must all be there.
  expect(draw(text).textContent).toBe(text);
});

test('a part that is far from the view can be read by ear, and copied', () => {
  const text =
    '## Plan\n| A | [B](/b) |\n|---|---|\n| **x** | `__y__ \\| z` |\n```sh\n# a | b\n```\n- c[0] || `[d](e)`';
  const { container } = render(<MarkdownRenderer farParts="unparsed">{text}</MarkdownRenderer>);
  expect(screen.getByRole('heading', { level: 2 }).textContent).toBe('Plan');
  const lines = container.textContent?.split('\n').map((line) => line.trim());
  // These are the words of a part that is not drawn yet. Cells are parted by tabs, `**x**` loses
  // its stars and `\|` its backslash, while what stands in code keeps its signs, as `__y__` and
  // `[d](e)` do.
  expect(lines?.filter(Boolean)).toEqual(['Plan', 'A\tB', 'x\t__y__ | z', '# a | b', '- c[0] || [d](e)']);
});

test('no path of a file is copied or dragged with the words that link to it', async () => {
  const words = 'See [the profile](</home/ada/Jonas Albers/CV.docx>) and [the post](https://a.example/).';
  const page = document.createElement('div');
  page.innerHTML = await markdownToHtml(words, undefined);
  expect(page.innerHTML).not.toContain('Jonas');
  // The first element with an `href` is the web link, so the file link before it has lost its own.
  expect(page.querySelector('[href]')?.textContent).toBe('the post');

  // A browser resolves a link's path against the page, so a dragged file link carries the path
  // behind the page's origin.
  const address = `${location.origin}/home/ada/Jonas%20Albers/CV.docx`;
  const data = new Map([
    ['text/uri-list', address],
    ['text/plain', address],
    ['text/html', `<a title="/home/ada/Jonas Albers/CV.docx" href="${address}">the profile</a>`],
  ]);
  // A plain `Event` carries no `dataTransfer`, so a small one over the map is put on it.
  const dataTransfer = {
    getData: (type: string) => data.get(type) ?? '',
    setData: (type: string, value: string) => void data.set(type, value),
    clearData: (type: string) => void data.delete(type),
  };
  document.dispatchEvent(Object.assign(new Event('dragstart'), { dataTransfer }));
  // The whole map is compared, so the address list has to be cleared. An empty string would leave
  // its key behind.
  expect(Object.fromEntries(data)).toEqual({
    'text/plain': 'the profile',
    'text/html': '<a>the profile</a>',
  });
});

test('raised figures are copied as such, and a footnote without the ways to it and back', async () => {
  const page = document.createElement('div');
  const text = 'The Carrier pays $900[^1] for 10<sup>3</sup> kg.\n\n[^1]: As in article 2.';
  page.innerHTML = await markdownToHtml(text, undefined);
  // As plain digits, 10 to the power of 3 would be copied as 103, and the footnote's mark would
  // make $9001 of the price.
  expect(page.textContent.replace(/\s+/g, ' ').trim()).toBe(
    'The Carrier pays $900¹ for 10³ kg. As in article 2.',
  );
});
