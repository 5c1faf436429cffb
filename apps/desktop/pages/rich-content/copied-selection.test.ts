/*
 * Runs the copy listener that importing `copied-selection` adds to the document. The tests fill
 * the body or render a component, set a real selection by text nodes and offsets, and let `press`
 * dispatch a copy event whose clipboard is a map. What lands in that map is then compared, mostly
 * as HTML parsed into a detached element. A copy that has to wait leaves the map empty and is
 * followed through a stubbed `navigator.clipboard` instead.
 */
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from '../ui/render.fixture';
import './copied-selection';
import { JsonTree } from './json/json-tree';
import { MarkdownRenderer } from './markdown/markdown-renderer';

/**
 * Offsets count characters only within a text node, and child nodes in an element. An `id`
 * therefore has to sit on an element that begins with text.
 */
const textIn = (id: string) => document.getElementById(id)!.firstChild!;

/** What the event takes, by its form. */
function press(): Map<string, string> {
  const taken = new Map<string, string>();
  const clipboardData = { setData: (type: string, text: string) => void taken.set(type, text) };
  // A plain `Event` has no `clipboardData`, so one is attached. It has to bubble, since it starts
  // at the body and the listener that copies is on `document`.
  const event = new Event('copy', { bubbles: true, cancelable: true });
  document.body.dispatchEvent(Object.assign(event, { clipboardData }));
  return taken;
}

test('whole cells are copied each time that the keys are pressed, and the window stays as it is', () => {
  document.body.innerHTML =
    '<table><tbody><tr><td>L1</td><td id="a">1000</td></tr><tr><td>L2</td><td id="b">1001</td></tr></tbody></table>';
  const { innerHTML } = document.body;
  // Starts after the first digit of `1000` and ends after the second of `1001`, yet both figures
  // are expected whole. The cell of `L1` lies outside and comes back empty, which keeps `1000` in
  // its column.
  getSelection()!.setBaseAndExtent(textIn('a'), 1, textIn('b'), 2);
  for (const _press of ['first', 'second']) {
    const page = document.createElement('div');
    page.innerHTML = press().get('text/html') ?? '';
    expect([...page.querySelectorAll('td')].map(({ textContent }) => textContent)).toEqual([
      '',
      '1000',
      'L2',
      '1001',
    ]);
  }
  // The range is widened on a clone only. Were it the live one, the anchor would have moved from
  // offset 1 to the edge of the cell.
  expect(document.body.innerHTML).toBe(innerHTML);
  expect(getSelection()).toMatchObject({ anchorNode: textIn('a'), anchorOffset: 1 });
});

test('lines of code that are copied from a comparison keep their indentation, and are no cells', () => {
  const line = (words: string, id = '') =>
    `<tr><td class="select-none">1</td><td class="h-1 whitespace-pre"><ins id="${id}">  ${words}</ins></td></tr>`;
  document.body.innerHTML = `<table data-diff-style="unified"><tbody>${line('if x:', 'a')}${line('  y()', 'b')}</tbody></table>`;
  // The first line reads `  if x:`, so offset 2 skips its two blanks; the second reads `    y()`,
  // so offset 5 ends after `y`. Ordinary cells would be widened to their full text, but
  // `data-diff-style` exempts these.
  getSelection()!.setBaseAndExtent(textIn('a'), 2, textIn('b'), 5);
  const page = document.createElement('div');
  page.innerHTML = press().get('text/html') ?? '';
  const cells = [...page.querySelectorAll('td')];
  expect(cells.map(({ textContent, style }) => [textContent, style.whiteSpace])).toEqual([
    ['if x:', 'pre-wrap'],
    ['    y', 'pre-wrap'],
  ]);
});

// The patterns check the surroundings as much as the words: two lines of code keep their `pre`,
// while words from within one line start directly with their own element.
test.each([
  ['lines of code', '<pre><code><i id="a">if x:</i>\n<i id="b">  y()</i></code></pre>', /^<pre.*<i.*\n<i/],
  ['a word of code', '<pre><code><i id="a">if</i> <i id="b">x()</i></code></pre>', /^<i/],
  [
    'lines of a message',
    '<div class="[&_p]:whitespace-pre-wrap"><p><i id="a">Net:</i>\n<i id="b">  5 €</i></p></div>',
    /<p style="white-space: pre-wrap;"><i/,
  ],
  [
    'tasks, done and open,',
    '<li class="task-list-item"><input type="checkbox" checked> <i id="a">Tea</i></li><li class="task-list-item"><input type="checkbox"> <i id="b">Jam</i></li>',
    /☑ Tea.*☐ Jam/,
  ],
  [
    'cells of one row',
    '<table><tbody><tr><td>May</td><td id="a">900</td><td id="b">950</td></tr></tbody></table>',
    /<tr><td id="a">900<.*<td id="b">950<.*<\/tr>/,
  ],
  [
    'rows beside which their numbers stand',
    '<table><tbody><tr><td class="select-none">1</td><td id="a">900</td></tr><tr><td class="select-none">2</td><td id="b">950</td></tr></tbody></table>',
    /<tr><td id="a">900<.*<tr><td id="b">950</,
  ],
  [
    'words on buttons and beside each other',
    '<div class="flex"><button><i id="a">Trip</i></button><b style="display: none">Drag</b><span><i id="b">Rome</i></span></div>',
    /Trip<\/i> <span><i/,
  ],
])('%s are copied as such', (_what, html, copied) => {
  document.body.innerHTML = html;
  // Offset 3 has to exist in every `b`, or the call throws. It covers all of `950`, but only `  5`
  // of the amount in the message.
  getSelection()!.setBaseAndExtent(textIn('a'), 0, textIn('b'), 3);
  expect(press().get('text/html')).toMatch(copied);
});

test('a field is copied with what the user has typed there', () => {
  document.body.innerHTML = '<p id="a">To</p><textarea>Ms Ito</textarea><p id="b">Bye</p>';
  // Setting `value` leaves the markup at `Ms Ito`, so `Dr Ito` can only come from the field's
  // current state.
  document.querySelector('textarea')!.value = 'Dr Ito';
  getSelection()!.setBaseAndExtent(textIn('a'), 0, textIn('b'), 3);
  expect(press().get('text/html')).toBe('<p id="a">To</p>Dr Ito<p id="b">Bye</p>');
});

test('nothing is copied of what the selection only touches, such as the next item after a triple click', () => {
  document.body.innerHTML = '<ul><li id="a">Tea</li><li id="b">Jam</li></ul>';
  // An end at offset 0 takes in no character of `Jam`. It is moved back before the text, then
  // before the second item, so that no empty bullet is copied.
  getSelection()!.setBaseAndExtent(textIn('a'), 0, textIn('b'), 0);
  expect(press().get('text/html')).toBe('<ul><li id="a">Tea</li></ul>');
});

test('a part of JSON is copied with the names of all that it holds', () => {
  const { container } = render(createElement(JsonTree, { value: { plan: { day: 'Mon' }, sum: 7 } }));
  const [first, last] = ['plan: ', 'sum: '].map(
    (name) => [...container.querySelectorAll('span')].find(({ textContent }) => textContent === name)!,
  );
  // Ends after three characters of `sum: `, which is why the pattern stops at `sum` without a
  // colon.
  getSelection()!.setBaseAndExtent(first!.firstChild!, 0, last!.firstChild!, 3);
  expect(press().get('text/plain')).toMatch(/plan: \{\s*day: "Mon"\s*\}\s*sum/);
});

test('what is copied last stays in the clipboard, also where an earlier copy still waits for what is far away', async () => {
  const written: Promise<string>[] = [];
  vi.stubGlobal(
    'ClipboardItem',
    class {
      constructor(forms: Record<string, Promise<string>>) {
        written.push(...Object.values(forms));
      }
    },
  );
  // Settles with the promises handed to `ClipboardItem`, as the text of a waiting copy is not
  // known when writing starts.
  vi.stubGlobal('navigator', { clipboard: { write: () => Promise.all(written) } });
  document.body.innerHTML = '<p id="a">First</p><p data-loading></p><p id="b">last</p>';
  getSelection()!.setBaseAndExtent(textIn('a'), 0, textIn('b'), 4);
  // The paragraph with `data-loading` lies within the range, so nothing is put into the event yet.
  // The second selection does not touch it and is copied at once.
  expect(press().size).toBe(0);
  getSelection()!.setBaseAndExtent(textIn('b'), 0, textIn('b'), 4);
  expect(press().get('text/html')).toBe('last');
  document.querySelector('[data-loading]')!.remove();
  // Removing the loading part ends the first copy's wait, and it then finds that a later event has
  // taken its place. The listener swallows the rejection of its own write, so the collected
  // promises are awaited here.
  await expect(Promise.all(written)).rejects.toThrow('Something else');
});

test('what is far from the view, and not drawn yet, is copied with its form', () => {
  const chart = {
    type: 'bar',
    xAxis: { key: 'day' },
    series: [{ key: 'sum' }],
    data: [{ day: 'Mon', sum: 7 }],
  };
  const text = `1. **Plan**\n2. See $$x^2$$\n\n| A | B |\n|---|---|\n| x | 5 |\n\n\`\`\`js\nlet a;\n\`\`\`\n\n\`\`\`chart\n${JSON.stringify(chart)}\n\`\`\``;
  const { container } = render(createElement(MarkdownRenderer, { farParts: 'unparsed', children: text }));
  getSelection()!.selectAllChildren(container);
  const page = document.createElement('div');
  page.innerHTML = press().get('text/html') ?? '';
  const textsOf = (selector: string) =>
    [...page.querySelectorAll(selector)].map(({ textContent }) => textContent.trim());
  // `Plan` appears twice because both the item and the `strong` in it match. The formula arrives
  // as its source without dollar signs, and the chart as a table with its keys as headings.
  expect(textsOf('li, strong, th, td, pre > code')).toEqual([
    'Plan',
    'Plan',
    'See x^2',
    ...['A', 'B', 'x', '5'],
    'let a;',
    ...['day', 'sum', 'Mon', '7'],
  ]);
  // Still no list item in the window: the far parts were drawn for the copy alone.
  expect(container.querySelector('li')).toBeNull();
});
