/*
 * Sends scripted replies through the chat and checks what the window makes of them: drawn blocks,
 * previews, links, exports, copies and matches of the find bar. A test builds its markdown, often
 * with fence and with files from writeInto, queues it on the model, starts a chat and as a rule
 * lets the turn end before it touches the result. Clipboard and selection exist only in the page,
 * so they are read inside evaluate, whose callbacks can use nothing from the test but the values
 * passed to them. Tests that read the clipboard have to grant its permissions first. COLUMNS, ROWS
 * and PDF are shared samples, from which tests derive variants without changing them.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { read, utils } from '@e965/xlsx';
import { SAMPLES } from '@ostral/mermaid/samples.fixture';
import { stall, text, toolUse } from '@ostral/testkit/scripted-model';
import sharp from 'sharp';
import { conversation, startChat, turnEnded } from './chat-steps';
import { expect, test } from './fixtures';

const COLUMNS = [
  { key: 'city', label: 'City' },
  { key: 'region', label: 'Region' },
  { key: 'sales', label: 'Sales', type: 'currency' },
];
/**
 * The order matters. By city the rows run Braga, Faro, Porto and by sales Faro, Braga, Porto;
 * neither is the order given here, so a sort that did nothing would show.
 */
const ROWS = [
  { city: 'Porto', region: 'North', sales: 5200 },
  { city: 'Faro', region: 'South', sales: 900 },
  { city: 'Braga', region: 'North', sales: 3100 },
];

/** It has no cross-reference table, which a reader rebuilds. */
const PDF = `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R
/Resources<</Font<</F <</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>> endobj
4 0 obj <</Length 47>> stream
BT /F 24 Tf 72 700 Td (Quarterly report) Tj ET
endstream endobj
trailer <</Root 1 0 R>>`;

/**
 * A string goes in as it is and anything else as JSON. That is how a test can also write a block
 * with broken JSON, such as the chart that ends after its first key.
 */
function fence(tag: string, body: unknown): string {
  return `\`\`\`${tag}\n${typeof body === 'string' ? body : JSON.stringify(body)}\n\`\`\``;
}

/**
 * Returns the full path, so that a call can stand right where a block needs its src.
 */
function writeInto(folder: string, name: string, content: string | Buffer): string {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
}

test('a reply draws every kind of block, and its table is sorted, grouped and exported', async ({
  signedIn: { app, page },
  driver: { home },
  model,
}) => {
  const picture = sharp({ create: { width: 320, height: 120, channels: 3, background: 'teal' } });
  const table = JSON.stringify({ title: 'Sales by city', columns: COLUMNS, rows: ROWS });
  // Fields with the names of an element's own properties are data all the same.
  const data = ROWS.map((row) => ({ ...row, style: row.region, ref: row.city }));
  const chart = { type: 'bar', xAxis: { key: 'ref' }, series: [{ key: 'sales' }], data };
  // Each pair is a piece of markdown and a selector that matches once it is drawn. The last four
  // are meant to fail, with cut-off JSON, a missing file, a PDF that is none and a diagram that is
  // none, and their selectors match what is shown instead.
  const blocks: [source: string, drawn: string][] = [
    [
      '## Results\n\nGrowth is $$e^{rt}$$, from $5 to $9. See `sales.json` and [the site](https://example.com).\n\n- one\n- two',
      '.katex',
    ],
    [fence('ts', 'const total: number = 9200;'), '[data-block=code] .shiki'],
    [fence('diff', ' const a = 1;\n-const b = 2;\n+const b = 3;'), '[data-block=diff] [data-line=addition]'],
    [fence('json', { nested: '{"deep":true}' }), '[data-block=json] :text("deep")'],
    [fence('datatable', { src: 'data/sales.json' }), '[data-block=datatable] :text("$5,200")'],
    [fence('spreadsheet', { src: 'data/sales.json' }), '[data-block=spreadsheet] :text("Braga")'],
    [fence('chart', chart), '[data-block=chart] .recharts-bar-rectangle'],
    [fence('html-preview', { src: writeInto(home, 'a.html', '<h1>Invoice</h1>') }), 'iframe'],
    [fence('pdf-preview', { src: writeInto(home, 'a.pdf', PDF) }), '[data-pdf-preview-state=rendered]'],
    [
      fence('image-preview', { src: writeInto(home, 'a.png', await picture.png().toBuffer()) }),
      '[data-block=image-preview] img',
    ],
    [fence('qr', 'https://example.com/é'), '[data-block=qr] svg:has(title)'],
    [fence('mermaid', SAMPLES.flowchart.code), '[data-block=mermaid] .edge'],
    [fence('chart', '{"type":'), ':text("Chart could not be rendered")'],
    [fence('datatable', { src: 'data/missing.json' }), '[data-block=datatable] [role=alert]'],
    [fence('pdf-preview', { src: writeInto(home, 'b.pdf', 'No PDF') }), ':text("Failed to render PDF")'],
    [fence('mermaid', 'no diagram'), '[data-block=mermaid] [data-block=code]'],
  ];
  // The JSON is pasted between single quotes, so the table must not contain a single quote or a
  // backslash. The script writes to its last argument, which therefore has to be the output file.
  const script = `require('fs').writeFileSync(process.argv.at(-1), '${table}')`;
  // The first turn calls the tool that makes sales.json, and the second is the reply whose blocks
  // read it. The other way round they would find no file.
  model.script(
    toolUse('mcp__session__transform_data', {
      language: 'node',
      script,
      inputFiles: [],
      outputFile: 'sales.json',
    }),
    blocks.map(([source]) => source).join('\n\n'),
  );
  await startChat(page, 'Show the sales');
  await turnEnded(page);

  // The button is looked for before any scrolling by the test, so the chat itself must have
  // followed the reply down to it.
  await expect(page.getByRole('button', { name: 'Fork from here' })).toBeInViewport();
  const parts = conversation(page).locator('.markdown-content > *');
  // A block far from the view may not be drawn yet, so every part is visited once before the
  // selectors are tried.
  for (const part of await parts.all()) await part.scrollIntoViewIfNeeded();
  // Attached is all that can be asked, because most blocks are out of view again. The first match
  // is enough where a selector fits several blocks, as iframe may.
  for (const [, drawn] of blocks) await expect(conversation(page).locator(drawn).first()).toBeAttached();

  await page.locator('[data-block=datatable]').getByRole('button', { name: 'View Fullscreen' }).click();
  const overlay = page.getByRole('dialog');
  await overlay.getByRole('button', { name: 'Sales', exact: true }).click();
  await overlay.getByRole('button', { name: 'Table Controls' }).click();
  await page.getByRole('menuitem', { name: 'Group by' }).click();
  await page.getByRole('menuitem', { name: 'Region' }).click();
  await page.keyboard.press('Escape');
  // By sales the rows run Faro 900, Braga 3100, Porto 5200. So South comes before North, and Braga
  // before Porto within North. Without the sort North would lead, as Porto is the first row of the
  // sample.
  await expect(overlay.locator('tbody td:first-child')).toHaveText([
    /South/,
    'Faro',
    /North/,
    'Braga',
    'Porto',
  ]);

  const saved = join(home, 'sales.xlsx');
  // The save dialog belongs to the system and can't be clicked from the page, so its answer is
  // laid down before the export opens it.
  await app.answerNextDialog([saved]);
  await overlay.getByRole('button', { name: 'Export table' }).click();
  await page.getByRole('menuitem', { name: 'Download as XLSX' }).click();
  // Reading throws as long as the file is missing or incomplete, and toPass repeats the check
  // until it holds. The sheet is expected in the order of the sample, not as sorted and grouped on
  // the screen, with labels as headings and sales as plain numbers.
  const savedRows = () => utils.sheet_to_json(read(readFileSync(saved)).Sheets.Sheet1 ?? {});
  await expect(() =>
    expect(savedRows()).toEqual(
      ROWS.map(({ city, region, sales }) => ({ City: city, Region: region, Sales: sales })),
    ),
  ).toPass();

  // A German would take "$5,200" for five dollars.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Emulation.setLocaleOverride', { locale: 'de-DE' });
  await page.reload();
  // German puts a dot between the thousands and the sign behind the number, so 5200 becomes 5.200
  // $. The \s also matches a no-break space in front of the sign.
  await expect(page.locator('[data-block=datatable]').first()).toContainText(/5\.200\s\$/);
});

test('words of a PDF on which somebody has noted something can be selected, and say what', async ({
  signedIn: { page },
  driver: { home },
  model,
}) => {
  // The rectangle covers the words, which the page draws from 72, 700 in 24 point type. T is the
  // author and Contents the remark, and the title checked at the end joins the two.
  const note =
    '<</Subtype/Highlight/Rect[72 690 300 725]/QuadPoints[72 725 300 725 72 690 300 690]/T(Bea)/Contents(Which one?)>>';
  // The $& puts the matched /MediaBox back behind the inserted note, so the page keeps its size.
  // The longer file does no harm, as it has no table of byte positions that would have to fit.
  const src = writeInto(home, 'noted.pdf', PDF.replace('/MediaBox', `/Annots[${note}]$&`));
  model.script(fence('pdf-preview', { src }));
  await startChat(page, 'Show the report');
  await page.getByRole('button', { name: 'View Fullscreen' }).click();
  const overlay = page.getByRole('dialog');
  await overlay.getByRole('note').waitFor();
  // The double click lands in the middle of the line, beneath the highlight. Either word may be
  // hit, so both are accepted, but an overlay that kept the click to itself would leave nothing
  // selected.
  await overlay.getByText('Quarterly report').dblclick();
  expect(await page.evaluate(() => String(getSelection()))).toMatch(/^(?:Quarterly|report)/);
  await expect(overlay.getByTitle('Bea: Which one?')).toBeVisible();
});

test('hostile markdown, diagrams and documents run nothing and never move the window', async ({
  signedIn: { app, page },
  driver: { home },
  model,
}) => {
  // The mark is set on the top document, so that a script run in a frame with access to it would
  // show there as well.
  const attack = "top.document.documentElement.dataset.attacked='yes'";
  const secret = `file://${writeInto(home, 'secret.html', 'Secret')}`;
  // The same markup is used twice, as raw HTML in the reply and as the file behind the preview. It
  // tries links, an event handler, scripts, a nested frame, a redirect, a style that would hide
  // the app and a form.
  const html = `<a href="${secret}">Local link</a> <a href="javascript:${attack}">Script link</a>
<a href="https://example.com/" target="_top">Web link</a> <img src="x" onerror="${attack}">
<script>${attack}</script> <iframe srcdoc="<script>${attack}</script>"></iframe>
<meta http-equiv="refresh" content="0;url=${secret}"> <style>#root { display: none }</style>
<form action="${secret}"><button>Submit</button></form>`;
  const label = `<img src=x onerror=${attack}><script>${attack}</script>`;
  // The markup goes into the label of a node and of an edge, and the style line tries to end its
  // attribute with a quote and start an onload.
  const diagram = `graph TD\nA["${label}"] -->|${label}| B\nstyle B fill:red" onload="${attack}`;
  const preview = fence('html-preview', { src: writeInto(home, 'page.html', html) });
  model.script([html, fence('mermaid', diagram), preview].join('\n\n'));
  await startChat(page, 'Show the page');
  await turnEnded(page);
  // Taken once the chat is open, since starting it changes the address. At the end it must still
  // be the same.
  const address = page.url();

  // The tag has to be readable as text in the diagram, which means that it was escaped and not
  // made an element.
  await expect(conversation(page).locator('[data-block=mermaid] svg').first()).toContainText('<script>');
  await expect(conversation(page)).toContainText('<iframe srcdoc');
  await expect(conversation(page).locator('script, meta, form, [onerror], [onload]')).toHaveCount(0);
  // The one frame is that of the preview. The iframe in the raw HTML must stay text, as the check
  // on its srcdoc shows.
  await expect(conversation(page).locator('iframe')).toHaveCount(1);
  const framed = page.frameLocator('iframe');
  await framed.getByRole('button', { name: 'Submit' }).click();
  for (const name of ['Local link', 'Script link', 'Web link']) {
    await conversation(page).getByText(name, { exact: true }).click();
    // The double click is meant to count as one opening, as the list below holds the web address
    // just twice: for the link in the reply and the one in the preview.
    await framed.getByText(name).dblclick();
  }

  // Signing in has opened an address too, which is left out so that only the links count.
  const opened = async () => (await app.desktop()).openedUrls.filter((url) => !url.includes('/signin'));
  await expect.poll(opened).toEqual(['https://example.com/', 'https://example.com/']);
  expect((await app.desktop()).openedPaths).toEqual([]);
  await expect(page.locator('[data-attacked]')).toHaveCount(0);
  // The frame still shows its first page, so neither the redirect nor the submitted form has led
  // it to the other file.
  await expect(framed.getByText('Local link')).toBeVisible();
  expect(page.url()).toBe(address);
});

test('a table that was sorted while its reply streamed stays sorted, and results lead to their files', async ({
  signedIn: { app, page },
  driver: { home },
  model,
}) => {
  const filePath = join(home, 'report.html');
  // The reply stays open until the test resolves this promise, so the click on the heading is sure
  // to fall while it is still streaming.
  const rest = Promise.withResolvers<void>();
  model.script(
    toolUse('Write', { file_path: filePath, content: 'Report' }),
    [
      toolUse('mcp__session__present_work_result', { filePath, title: 'Sales report' }),
      toolUse('mcp__session__present_work_result', { url: 'http://localhost/draft', title: 'Shared draft' }),
    ],
    [
      text(`${fence('datatable', { columns: COLUMNS, rows: ROWS })}\n\n[The file](${filePath})`),
      stall(rest.promise),
    ],
  );
  await startChat(page, 'Write the report');
  // Sorts the table in the middle of the reply. After the turn has ended, the cities must still
  // run Braga, Faro, Porto, although they came as Porto, Faro, Braga.
  await page.getByRole('button', { name: 'City' }).click();
  rest.resolve();
  await turnEnded(page);

  await page
    .locator('[data-component=work-result-card]')
    .getByRole('button', { name: 'Open' })
    .first()
    .click();
  await page.getByRole('link', { name: 'The file' }).click();
  // The same path twice, once from the card and once from the link. The first card is that of the
  // file, as it was presented before the address.
  await expect.poll(async () => (await app.desktop()).openedPaths).toEqual([filePath, filePath]);
  await page.getByRole('button', { name: 'Show 2 files' }).click();
  await expect(conversation(page).locator('tbody td:first-child')).toHaveText(['Braga', 'Faro', 'Porto']);

  await page.getByRole('button', { name: 'All files' }).click();
  await page.getByRole('button', { name: 'Filter by type' }).click();
  await page.getByRole('menuitemradio', { name: 'Links' }).click();
  // Of the two results one is a file and one an address, so the filter for links leaves one.
  await expect(page.getByText('1 of 2')).toBeVisible();
  await page.getByRole('button', { name: /^Open chat/ }).click();
  await expect(conversation(page)).toContainText('Shared draft');
});

test('a reply reaches a document with its form and directions, and without the colours of the window', async ({
  signedIn: { page },
  model,
}) => {
  // With a dark window, colours carried over into the copy would differ from black on no
  // background, which is what the check further down asks for.
  await page.emulateMedia({ colorScheme: 'dark' });
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const reply =
    'صمام أمان means **safety valve**, see [the terms](/home/ada/terms.md).\n\n| صمام | مضخة |\n|---|---|\n| 14 | 2 |\n\nNot in Arabic.';
  // Long enough to be drawn in parts, which the browser may skip.
  model.script(`${reply}\n\n${'It opens by itself. '.repeat(30)}\n\n1. Open it\n2. Close it`);
  await startChat(page, 'Translate it');
  await turnEnded(page);
  // A function and not a value, since a copy made with the keys may arrive late and is then
  // polled. It returns both forms, because the expectations differ between them.
  const copied = () =>
    page.evaluate(async () => {
      const [item] = await navigator.clipboard.read();
      const [html = '', text = ''] = await Promise.all(
        ['text/html', 'text/plain'].map(async (type) => (await item?.getType(type))?.text()),
      );
      return { html, text };
    });
  // The link must have lost href and title, as a path on this computer means nothing in another
  // document. Directions are spelled out, rtl for the Arabic parts and ltr for the English line,
  // and the s flag lets the pattern run across line breaks.
  const form =
    /<p dir="rtl".*<strong.*<a(?! [^>]*(?:href|title)).*the terms<\/a>.*<table dir="rtl".*<p dir="ltr"[^>]*>Not in Arabic/s;

  await page.getByRole('button', { name: 'Copy response' }).click();
  await page.getByRole('button', { name: 'Copied' }).waitFor();
  const whole = await copied();
  expect(whole.html).toMatch(form);
  // The button copies the markdown, so the stars stay, but the address of the link is gone.
  expect(whole.text).toContain('means **safety valve**, see the terms.');

  const answer = page.getByRole('article', { name: 'Ostral' });
  await answer.evaluate((element) => getSelection()?.selectAllChildren(element));
  await page.keyboard.press('ControlOrMeta+c');
  // The text copied before has stars around these words, so it can't satisfy the poll. Only the
  // copy of the selection, which has no stars, ends the wait.
  await expect.poll(async () => (await copied()).text).toContain('means safety valve');
  const { html } = await copied();
  expect(html).toMatch(form);
  // Any text colour but black is refused, and any background. The character in front of color
  // keeps names such as border-color out of the first half.
  expect(html).not.toMatch(/[ ;"]color: (?!rgb\(0, 0, 0\))|background-color/);
  // On the screen the reply keeps its automatic direction and its link, so preparing the copy has
  // changed only the copy.
  await expect(answer.locator('p').first()).toHaveAttribute('dir', 'auto');
  await expect(answer.getByRole('link', { name: 'the terms' })).toBeVisible();
});

test('numbers, ticks and headings that are selected in a reply reach another document', async ({
  signedIn: { page },
  model,
}) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const columns = [{ key: 'cost', label: 'Cost' }];
  const table = fence('datatable', JSON.stringify({ columns, rows: [{ cost: 'Heating' }] }));
  const lists = '1. Keys\n2. Meter\n3. Plan\n\nHandover:\n\n- [x] **Walls**\n- [ ] Cellar ~~or attic~~';
  model.script(`${lists}\n\n${table}\n\nGoodbye`);
  await startChat(page, 'What is left to do?');
  await turnEnded(page);
  const answer = page.getByRole('article', { name: 'Ostral' });
  await answer.getByRole('button', { name: 'Cost' }).waitFor();
  // Kept to compare with after the copies, as copying must leave the reply on the screen as it
  // was.
  const drawn = await answer.innerHTML();
  // While a reply is written, the page can be drawn anew as soon as the event is over.
  const afterEvent = answer.evaluate(
    (element) =>
      new Promise((resolve) =>
        window.addEventListener(
          'copy',
          ({ defaultPrevented }) => defaultPrevented && resolve(element.innerHTML),
        ),
      ),
  );
  // Selects from the start of the text node that equals the first words to the end of the one that
  // equals the last, and copies that. The words must be the whole text of their nodes, spaces
  // included.
  async function copyBetween(first: string, last: string) {
    await answer.evaluate(
      (element, words) => {
        const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
        const found: Text[] = [];
        while (texts.nextNode())
          if (words.includes(texts.currentNode.textContent ?? '')) found.push(texts.currentNode as Text);
        // Nodes are found in document order, so the first is the start. If both words are the
        // same, one node is found and serves as start and end, which selects a single word.
        const [from, to = from] = found;
        if (from && to) getSelection()?.setBaseAndExtent(from, 0, to, to.length);
      },
      [first, last],
    );
    await page.keyboard.press('ControlOrMeta+c');
    return page.evaluate(async () => {
      const [item] = await navigator.clipboard.read();
      return Promise.all(
        ['text/html', 'text/plain'].map(async (type) => (await item?.getType(type))?.text()),
      );
    });
  }
  const [html, text] = await copyBetween('Meter', 'Goodbye');
  expect(await afterEvent).toBe(drawn);
  // The copy starts at the second item, so the list has to count from 2. The ticks are expected as
  // signs in the text, and the one before the bold word stands inside its strong.
  expect(html).toMatch(
    /<ol[^>]* start="2"[^>]*><li[^>]*>Meter<\/li>\s*<li[^>]*>Plan<.*<li[^>]*>\s*<strong[^>]*>☑ Walls<.*<li[^>]*>\s*☐ Cellar .*<del.*<th[^>]*>Cost<\/th>/s,
  );
  // The selection begins behind the number of the second item, so the text opens with Meter alone,
  // while the next line has its 3.
  expect(text).toMatch(/^Meter\n3. Plan\n.*☑ Walls\n☐ Cellar ~~or attic~~\nCost\nHeating/s);
  // Here the selection takes in the number as well, which is text of its own with a no-break
  // space. A single line comes out as a span and not as a list, and as plain text it has an
  // ordinary space.
  const [line, words] = await copyBetween('2.\u00a0', 'Meter');
  expect(line).toMatch(/^<span[^>]*>2\.&nbsp;<\/span>Meter$/);
  expect(line).not.toMatch(/margin[^;]*: -/);
  expect(words).toBe('2. Meter');
  // One word out of an item brings neither the tick nor the stars of its bold type.
  expect((await copyBetween('Walls', 'Walls'))[1]).toBe('Walls');
  expect(await answer.innerHTML()).toBe(drawn);

  await copyBetween('Meter', 'Plan');
  // Listens before the mouse moves, and reads the data within the event, because a dataTransfer
  // can't be read once dragstart is over.
  const dragged = page.evaluate(
    () =>
      new Promise((resolve) =>
        window.addEventListener('dragstart', ({ dataTransfer }) =>
          resolve(dataTransfer?.getData('text/html')),
        ),
      ),
  );
  // The press has to land on selected words, as only then does the move to the message box drag
  // the selection instead of starting a new one.
  await answer.getByText('Plan').hover({ position: { x: 10, y: 10 } });
  await page.mouse.down();
  await page.getByRole('textbox').last().hover();
  await page.mouse.up();
  expect(await dragged).toMatch(/<ol[^>]* start="2"[^>]*><li[^>]*>Meter<\/li><li[^>]*>Plan<\/li><\/ol>/);

  await page.getByRole('button', { name: 'Search', exact: true }).click();
  // What is selected in a field is copied as the field's own text, even though the reply contains
  // the same word.
  await page.keyboard.type('Meter 7');
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.press('ControlOrMeta+c');
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('Meter 7');
});

test('a copied reply has its tables as tables and the names of its pictures', async ({
  signedIn: { page },
  driver,
  model,
}) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const rows = join(driver.home, 'marks.json');
  // The name has a sign that HTML must escape, and the number is one that is shown with a comma.
  writeFileSync(rows, '[{"pupil":"Aisha <3","points":1200}]');
  const columns = [
    { key: 'pupil', label: 'Pupil' },
    { key: 'points', label: 'Points', type: 'number' },
  ];
  // The test writes no slope.png, and of the picture the copy is expected to hold only its file
  // name.
  model.script(
    [
      fence('datatable', JSON.stringify({ title: 'Marks', src: rows, columns })),
      fence('image-preview', JSON.stringify({ src: join(driver.home, 'slope.png') })),
    ].join('\n\n'),
  );
  await startChat(page, 'List the marks');
  await turnEnded(page);
  await page.getByRole('button', { name: 'Copy response' }).click();
  await page.getByRole('button', { name: 'Copied' }).waitFor();
  const [html, text] = await page.evaluate(async () => {
    const [item] = await navigator.clipboard.read();
    return Promise.all(['text/html', 'text/plain'].map(async (type) => (await item?.getType(type))?.text()));
  });
  // The whole text is compared: title, table and picture name, with a blank line between them. The
  // < stays as it is here, while the HTML below must have &lt; in its place.
  expect(text).toBe('Marks\n\n| Pupil | Points |\n| --- | --- |\n| Aisha <3 | 1,200 |\n\nslope.png');
  expect(html).toMatch(
    /<table[^>]*><caption[^>]*>Marks<\/caption>.*<th[^>]*>Points<\/th>.*<td[^>]*>Aisha &lt;3<\/td><td[^>]*>1,200<\/td>.*<p[^>]*>slope.png<\/p>/s,
  );
  // Both blocks name their files by full paths in this folder, none of which may get into the
  // copy.
  expect(html).not.toContain(driver.home);
});

test('a copied table or chart holds in a workbook what it shows: codes as texts and prices as numbers', async ({
  signedIn: { page },
  model,
}) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const columns = [
    { key: 'sku', label: 'SKU' },
    { key: 'price', label: 'Price', type: 'currency' },
  ];
  // Read as a number, 0042 would lose its zeros, so codes have to be marked as text. Prices have
  // to arrive as bare numbers, without a currency sign or a thousands separator.
  const rows = [
    { sku: '0042', price: 9.95 },
    { sku: '301', price: 1015.5 },
  ];
  // A size such as 3-5 could be taken for a date by a workbook, and so has to be marked as text as
  // well. The chart brings the same case with 6-8.
  const sizes = '| Size | Stock |\n|---|---|\n| 3-5 | 12 |';
  const chart = { type: 'bar', xAxis: { key: 'size' }, series: [{ key: 'sold' }] };
  const sold = fence('chart', { ...chart, data: [{ size: '6-8', sold: 1234 }] });
  model.script(`${fence('datatable', { columns, rows })}\n\n${sizes}\n\n${sold}`);
  await startChat(page, 'Make a price list');
  await turnEnded(page);
  const answer = page.getByRole('article', { name: 'Ostral' });
  await answer.getByRole('button', { name: 'SKU' }).waitFor();
  await answer.getByText('6-8').waitFor();
  const table = answer.locator('[data-block=datatable]');
  const drawn = await table.innerHTML();
  // Writes every td as a short string. A cell with both marks for text is put in quotes; another
  // gives its sdval, or what it shows if it has none. So the code 0042 becomes "0042" in quotes
  // and the price becomes 9.95 without.
  const copiedCells = () =>
    page.evaluate(async () => {
      const [item] = await navigator.clipboard.read();
      const html = (await (await item?.getType('text/html'))?.text()) ?? '';
      const cells = new DOMParser().parseFromString(html, 'text/html').querySelectorAll('td');
      const isText = (cell: Element) =>
        cell.getAttribute('sdnum')?.endsWith('@') &&
        cell.getAttribute('style')?.includes('mso-number-format:"\\@"');
      return [...cells].map((cell) =>
        isText(cell) ? `"${cell.textContent}"` : (cell.getAttribute('sdval') ?? cell.textContent),
      );
    });
  const cells = ['"0042"', '9.95', '"301"', '1015.5', '"3-5"', '12'];
  const figures = ['"6-8"', '1,234'];

  await answer.evaluate((element) => getSelection()?.selectAllChildren(element));
  await page.keyboard.press('ControlOrMeta+c');
  // A selected chart also brings the names of its keys, size and sold, as cells. The copy made
  // with the button at the end has only the values in td cells.
  await expect.poll(copiedCells).toEqual([...cells, '"size"', '"sold"', ...figures]);
  expect(await table.innerHTML()).toBe(drawn);

  // Selects no more than one label of the chart. The copy must then be that label and not the
  // table which stands for the whole chart.
  await answer.getByText('6-8').evaluate((name) => getSelection()?.selectAllChildren(name));
  await page.keyboard.press('ControlOrMeta+c');
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('6-8');

  await page.getByRole('button', { name: 'Copy response' }).click();
  await page.getByRole('button', { name: 'Copied' }).waitFor();
  expect(await copiedCells()).toEqual([...cells, ...figures]);
});

test('changes are copied as changes, and rows of a long table that are out of view are copied and found', async ({
  signedIn: { page },
  model,
}) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  // Rows are numbered from 1 while the array counts from 0, so index 2 is SKU 3. The slice further
  // down depends on this.
  const rows = Array.from({ length: 300 }, (_, index) => ({ sku: `SKU ${index + 1}` }));
  const table = fence('datatable', { columns: [{ key: 'sku', label: 'SKU' }], rows });
  model.script(`${fence('diff', ' Rent\n-900\n+950')}\n\n${table}\n\nGoodbye`);
  await startChat(page, 'Compare the leases');
  await turnEnded(page);
  const answer = page.getByRole('article', { name: 'Ostral' });
  await answer.getByText('SKU 3', { exact: true }).waitFor();
  await answer.getByText('950').waitFor();
  // Gives the changes and the rows of the copy apart from each other. A del or ins inside a pre
  // doesn't count, so the changes must be marked up outside of preformatted text.
  const copied = () =>
    page.evaluate(async () => {
      const [item] = await navigator.clipboard.read();
      const html = (await (await item?.getType('text/html'))?.text()) ?? '';
      const { body } = new DOMParser().parseFromString(html, 'text/html');
      const textsOf = (selector: string) =>
        [...body.querySelectorAll(selector)].map(({ textContent }) => textContent);
      return {
        changes: textsOf(':is(del, ins):not(pre *)'),
        rows: textsOf('td').filter((text) => text?.startsWith('SKU')),
      };
    });
  const skus = rows.map(({ sku }) => sku);

  await answer.evaluate((element) => getSelection()?.selectAllChildren(element));
  await page.keyboard.press('ControlOrMeta+c');
  // All 300 rows are expected, though a long table has only those near the view in the page. The
  // copy can't be made from the drawn rows alone.
  await expect.poll(copied).toEqual({ changes: ['900', '950'], rows: skus });

  const third = answer.getByText('SKU 3', { exact: true });
  // The selection is made in two steps, caret first and then extended, so that it has a fixed
  // start that the later extend keeps.
  await third.evaluate((element) => getSelection()?.setPosition(element, 0));
  await third.evaluate((element) => getSelection()?.extend(element, 1));
  // Scrolls the box around the table far enough for row 205 to be drawn and for row 3 to leave the
  // view. The distance goes with the height of a row: if that changes, 6400 has to change too, or
  // the next step won't find its row.
  await answer
    .getByRole('table')
    .last()
    .evaluate(({ parentElement }) => parentElement?.scrollTo(0, 6400));
  const last = answer.getByText('SKU 205', { exact: true });
  await last.evaluate((element) => getSelection()?.extend(element, 1));
  await page.keyboard.press('ControlOrMeta+c');
  // From SKU 3 to SKU 205, which are 203 rows. The start of the selection was out of view by the
  // time of the copy and still has to count. The diff lies outside, so there are no changes.
  await expect.poll(copied).toEqual({ changes: [], rows: skus.slice(2, 205) });

  await page.getByRole('button', { name: 'Copy response' }).click();
  await page.getByRole('button', { name: 'Copied' }).waitFor();
  expect(await copied()).toEqual({ changes: ['900', '950'], rows: skus });

  await page.keyboard.press('ControlOrMeta+f');
  await page.getByPlaceholder('Find…').fill('sku 29');
  // SKU 29 itself and SKU 290 to SKU 299 make 11. The table still stands near row 205, so the
  // first match has to be scrolled back to, and drawn.
  await expect(page.locator('[data-find-bar] output')).toHaveText('1 of 11');
  await expect(answer.getByText('SKU 29', { exact: true })).toBeInViewport();
  await page.keyboard.press('Escape');

  const enlarged = page.getByRole('dialog');
  await answer.getByRole('button', { name: 'View fullscreen' }).last().click();
  await page.keyboard.press('ControlOrMeta+f');
  // Typed without a click into the field, so the find bar of the dialog must have taken the focus.
  // The row is the last of the table, and it has to stay in view after the bar is closed.
  await page.keyboard.type('sku 300');
  await expect(enlarged.locator('[data-find-bar] output')).toHaveText('1 of 1');
  await page.keyboard.press('Escape');
  await expect(enlarged.getByText('SKU 300', { exact: true })).toBeInViewport();
});

test('find in page shows the line that it has found in a long text, in a letter and in an HTML page', async ({
  signedIn: { page },
  driver: { home },
  model,
}) => {
  const lines = Array.from({ length: 95 }, (_, index) => `Line ${index + 1}`).join('\n');
  // The first line is one very long paragraph, which must wrap. Otherwise the letter would scroll
  // sideways, which is checked once it is open.
  const letter = writeInto(home, 'letter.txt', `${'A long sentence. '.repeat(99)}\n${lines}`);
  // All in one row, which is half a pixel wider than a whole number of them.
  const boxes = '<b style="display: inline-block; width: 100.2px">Box</b>'.repeat(2);
  const html = `<div>${boxes}</div>${lines.replaceAll('\n', '<br>')}<p>The last words</p>`;
  const preview = fence('html-preview', { src: writeInto(home, 'page.html', html) });
  model.script(`[The letter](${letter})\n\n${preview}`);
  await startChat(page, lines);
  await turnEnded(page);

  const count = page.locator('[data-find-bar] output');
  async function find(words: string) {
    await page.keyboard.press('ControlOrMeta+f');
    await page.getByPlaceholder('Find…').fill(words);
  }
  /** Where the match is in the window, in parts of its height. */
  const height = () =>
    page.evaluate(() => {
      // A frame without a window gives an empty list, which flatMap drops.
      const frames = [...document.querySelectorAll('iframe')].flatMap(
        ({ contentWindow }) => contentWindow ?? [],
      );
      // The page and each frame have their own registry of highlights, so each is asked for the
      // active match. A range that belongs to another document is passed over, as is a window
      // without a match.
      for (const shown of [window, ...frames] as (typeof window)[]) {
        const [match] = shown.CSS.highlights.get('find-active') ?? [];
        if (match?.startContainer.ownerDocument !== shown.document) continue;
        // A highlight may hold a static range, which has no rectangle, so a live one with the same
        // ends is made for measuring.
        const range = new Range();
        range.setStart(match.startContainer, match.startOffset);
        range.setEnd(match.endContainer, match.endOffset);
        // Inside a frame the position counts from the top of the frame, so that is added. A frame
        // at 300 with a match at 60 gives 360, or 0.4 in a window 900 high. The window itself has
        // no frame element and adds 0.
        const top = shown.frameElement?.getBoundingClientRect().top ?? 0;
        return (top + range.getBoundingClientRect().top) / innerHeight;
      }
      return -1;
    });
  // True from 0.1 to 0.9 of the height, so a match right at an edge doesn't count. The -1 for no
  // match is 1.5 away from the middle and gives false.
  const isInView = async () => Math.abs((await height()) - 0.5) < 0.4;

  await find('line 80');
  await expect(count).toHaveText('1 of 2');
  await expect.poll(isInView).toBe(true);
  await page.keyboard.press('Enter');
  await expect(count).toHaveText('2 of 2');
  await expect.poll(isInView).toBe(true);
  await page.keyboard.press('Escape');

  await page.getByRole('link', { name: 'The letter' }).click();
  const enlarged = page.getByRole('dialog');
  await enlarged.getByText('A long sentence.').waitFor();
  // No difference between the widths means there is nothing to scroll to sideways.
  expect(
    await enlarged.locator('[data-preview-scroller]').evaluate((box) => box.scrollWidth - box.clientWidth),
  ).toBe(0);
  await find('line 80');
  await expect(count).toHaveText('1 of 1');
  await expect.poll(isInView).toBe(true);
  // Twice, as the find bar and the letter are both open and the next step needs the page behind
  // them.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'View fullscreen' }).click();
  const framed = enlarged.locator('iframe');
  await expect(framed).toHaveCSS('opacity', '1');
  // The click moves the focus into the frame, so the shortcut for the find bar has to work from
  // there too.
  await framed.click();
  await find('the last words');
  await expect(count).toHaveText('1 of 1');
  await expect.poll(isInView).toBe(true);
  const hidden = await framed.evaluate(({ contentDocument }: HTMLIFrameElement) => {
    const root = contentDocument?.documentElement;
    return root && [root.scrollWidth - root.clientWidth, root.scrollHeight - root.clientHeight];
  });
  // The frame has to be as large as its page in both directions. With the width rounded down, the
  // two boxes of 200.4 pixels together would no longer fit in one row.
  expect(hidden).toEqual([0, 0]);
});

test('all is the conversation or the document that is open, and what is copied of a table keeps its columns', async ({
  signedIn: { page },
  driver,
  model,
}) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const csv = join(driver.home, 'bank.csv');
  writeFileSync(csv, 'Date,Payee,Amount\n01/11/2026,Rent,-1000\n');
  const columns = [
    { key: 'line', label: 'Line' },
    { key: 'amount', label: 'Amount' },
  ];
  const rows = Array.from({ length: 300 }, (_, index) => ({ line: `L${index + 1}`, amount: 1000 + index }));
  const cells = rows.map(({ line, amount }) => `${line}\t${amount}`);
  const early = join(driver.home, 'early.json');
  writeFileSync(early, JSON.stringify(rows.slice(0, 2)));
  // Two hundred paragraphs between the tables keep the early one well away from the end of the
  // chat, where the reload leaves the view.
  const words = 'It is all booked.\n\n'.repeat(200);
  model.script(
    `Early:\n\n${fence('datatable', { columns, src: early })}\n\n${words}${fence('datatable', { columns, rows })}\n\n[The file](${csv})\n\nGoodbye`,
  );
  await startChat(page, 'Show me the payments');
  await turnEnded(page);
  // An empty clipboard gives a list with one empty string, which is what copyAll waits to see
  // gone. Only the end is trimmed, so a tab at the start of a line survives.
  const copied = async () =>
    (await page.evaluate(() => navigator.clipboard.readText())).trimEnd().split('\n');
  async function copyAll() {
    // Empties the clipboard first. Otherwise the wait below could end at once with the text of the
    // copy before.
    await page.evaluate(() => navigator.clipboard.writeText(''));
    await page.keyboard.press('ControlOrMeta+a');
    await page.keyboard.press('ControlOrMeta+c');
    await expect.poll(copied).not.toEqual(['']);
    return copied();
  }

  // The first table is then far from the view, and neither read nor drawn yet.
  await page.reload();
  await page.getByRole('textbox', { name: 'Message', exact: true }).fill('A draft');
  // The click takes the focus from the message box, so that selecting all means the conversation
  // and not the draft. After the Tab below, which leaves the box by key, the result has to be the
  // same.
  await page.getByText('Goodbye').click();
  const conversation = await copyAll();
  await page.getByRole('textbox', { name: 'Message', exact: true }).press('Tab');
  expect(await copyAll()).toEqual(conversation);
  // The early table has its heading and both rows here, although it was out of view, so copying
  // has to read its file first.
  expect(conversation.slice(0, 7)).toEqual([
    'Show me the payments',
    '',
    'Early:',
    '',
    'Line\tAmount',
    ...cells.slice(0, 2),
  ]);
  expect(conversation.at(-1)).toBe('Goodbye');

  // Something is still loading as the user goes on to a field.
  const last = page.getByText('Goodbye');
  await last.click();
  // Marks part of the reply as loading by hand, which holds the copy back. The user can meanwhile
  // open the find bar and type the first half of a word.
  await last.evaluate((words) => words.setAttribute('data-loading', ''));
  await page.evaluate(() => navigator.clipboard.writeText(''));
  for (const key of ['a', 'c', 'f']) await page.keyboard.press(`ControlOrMeta+${key}`);
  const search = page.locator('[data-find-bar] input');
  await search.pressSequentially('re');
  await last.evaluate((words) => words.removeAttribute('data-loading'));
  // The copy that was held back arrives complete. The second half of the word then still goes into
  // the find bar, so finishing the copy has taken away neither the focus nor what was typed.
  await expect.poll(copied).toEqual(conversation);
  await page.keyboard.type('nt');
  await expect(search).toHaveValue('rent');
  await page.keyboard.press('Escape');

  const enlarged = page.getByRole('dialog');
  await page.getByRole('button', { name: 'View fullscreen' }).last().click();
  // The selection starts at the amount of the first row and is extended by a click with Shift
  // after scrolling to the last one, when the first row may no longer be drawn.
  await enlarged.getByText('1000', { exact: true }).first().click();
  await enlarged.getByRole('table').hover();
  await page.mouse.wheel(0, 20_000);
  await enlarged.getByText('1299', { exact: true }).click({ modifiers: ['Shift'] });
  // The second round shows that a copy leaves the selection in place to be copied again.
  for (const _press of ['first', 'second']) {
    await page.evaluate(() => navigator.clipboard.writeText(''));
    await page.keyboard.press('ControlOrMeta+c');
    // The line name of the first row isn't selected, but its column has to stay. So an empty cell
    // and a tab come before 1000, and amounts remain below amounts.
    await expect.poll(copied).toEqual(['\t1000', ...cells.slice(1)]);
  }
  // Which is what a workbook takes.
  const firstRow = await page.evaluate(async () => {
    const [item] = await navigator.clipboard.read();
    const html = (await (await item?.getType('text/html'))?.text()) ?? '';
    const row = new DOMParser().parseFromString(html, 'text/html').querySelector('tr');
    return [...(row?.cells ?? [])].map(({ textContent }) => textContent.trim());
  });
  expect(firstRow).toEqual(['', '1000']);
  // With the enlarged table open, all means this table with its heading and nothing of the
  // conversation.
  expect(await copyAll()).toEqual(['Line\tAmount', ...cells]);
  await page.keyboard.press('Escape');

  await page.getByRole('link', { name: 'The file' }).click();
  await enlarged.getByText('Rent').waitFor();
  // The cells come out as they are in the file: neither the date nor the negative amount is
  // rewritten.
  expect(await copyAll()).toEqual(['Date\tPayee\tAmount', '01/11/2026\tRent\t-1000']);
});

test('a line in Hebrew runs from the right, also below one in English', async ({
  signedIn: { page },
  model,
}) => {
  // The line ends in Latin letters, digits and a full stop on purpose. Run from the right it has
  // the full stop at its far left, and run from the left at its far right.
  const line = 'משאבה HX-200.';
  const link = `ראה [${line}](/home/ada/pump.pdf) HX-300.`;
  model.script([fence('diff', `-${line}\n+Pump.`), fence('text', line), link].join('\n\n'));
  await startChat(page, `Compare them:\n${line}`);
  await turnEnded(page);
  const composer = page.getByRole('textbox', { name: 'Message', exact: true });
  await composer.click();
  // Inserted as text and not typed, so the line break is no press of Enter, which might send the
  // message.
  await page.keyboard.insertText(`Pump:\n${line}`);
  const places = [
    '[data-line=deletion] td:last-child',
    '[data-block=code] .shiki',
    'article[aria-label=Ostral] a',
    'article[aria-label=You] p',
  ];
  for (const place of [...places.map((selector) => page.locator(selector)), composer]) {
    // Measures each character by itself, as the box of the whole element wouldn't tell the order
    // of the signs in it.
    const { end, leftmost } = await place.evaluate((element) => {
      const words = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
      const signs: DOMRect[] = [];
      for (let node = words.nextNode(); node; node = words.nextNode()) {
        const range = document.createRange();
        for (let at = 0; at < (node.textContent?.length ?? 0); at++) {
          range.setStart(node, at);
          range.setEnd(node, at + 1);
          signs.push(range.getBoundingClientRect());
        }
      }
      const last = signs.at(-1);
      // Only signs on the same line as the last one are compared, since an English line above
      // starts further left.
      const line = signs.filter(({ bottom }) => bottom === last?.bottom);
      return { end: last?.left, leftmost: Math.min(...line.map(({ left }) => left)) };
    });
    // The last sign must be the leftmost of its line. An element without text fails too, as it has
    // no last sign and the minimum of nothing is Infinity.
    expect(end).toBe(leftmost);
  }
});
