/*
 * Renders whole diagrams and checks the SVG as plain text with regular expressions. The samples
 * are tested for their number of connectors and for overlapping boxes, and shorter inputs for
 * escaping, odd structure and reading order. The patterns rely on the order in which attributes
 * are written, so reordering them in the drawing code can break tests without changing the
 * picture.
 */
import { expect, test } from 'vitest';
import { renderMermaidSvg } from './render';
import { COLORS, SAMPLES } from './samples.fixture';

test.each(Object.entries(SAMPLES))(
  'draws every edge of a %s diagram, and no node over another',
  (_, { code, edges }) => {
    const svg = renderMermaidSvg(code, COLORS);
    expect(svg).toMatch(/^<svg width="\d+" height="\d+"/);
    expect(svg).not.toMatch(/NaN|Infinity|undefined/);
    expect(svg.match(/class="(edge|message)"/g)).toHaveLength(edges);

    // Measures groups that begin with a rect, or with one line and then a rect. Groups of other
    // shapes are not compared.
    const boxes = [
      ...svg.matchAll(
        /class="(?:node|participant)"[^>]*>(?:<line[^>]*>)?<rect x="(.*?)" y="(.*?)" width="(.*?)" height="(.*?)"/g,
      ),
    ].map(([, x, y, width, height]) => ({
      left: +x!,
      top: +y!,
      right: +x! + +width!,
      bottom: +y! + +height!,
    }));
    // The comparisons are strict, so boxes that merely share a border do not overlap.
    const overlaps = boxes.filter((a) =>
      boxes.some(
        (b) => a !== b && a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom,
      ),
    );
    expect(overlaps).toEqual([]);
  },
);

// Text may still show these words, since "<" is written as "&#60;" and no longer matches.
test.each([
  'graph LR\nA["<img src=x onerror=alert(1)>"] -->|"><script>| B\nsubgraph "><img>\nC\nend',
  'graph LR\nA\nstyle A fill:red" onload="alert(1),stroke:url(//evil.example)',
  'sequenceDiagram\nA->>B: </text><script>\nNote over A: <img>\nloop <img>\nend',
  'classDiagram\nclass A["<img>"] {\n<script>\n}',
  'erDiagram\n"<img>" ||--|| B : "<script>"',
])('lets no markup or URL out of %j', (code) => {
  expect(renderMermaidSvg(code, COLORS)).not.toMatch(/<script|<img|onload="|evil/);
});

test.each([
  'graph TD',
  'graph TD\nsubgraph empty\nend\nA --> empty',
  'graph TD\nsubgraph S\nA\nend\nS --> A\nS --> S',
  'graph TD\nsubgraph 前\nA\nend\nsubgraph 後\nB\nend\nA --> B',
  'stateDiagram\nstate Open {\nA --> Open',
  'sequenceDiagram\nelse\nalt\nA->>B\ndeactivate C',
])('draws the odd diagram %j', (code) => {
  expect(renderMermaidSvg(code, COLORS)).not.toMatch(/NaN|Infinity/);
});

test.each([
  ['graph TD\nA --> B\nA --> C\nA --> D', ['A', 'B', 'C', 'D']],
  ['graph TD\nS --> Q{Ok?}\nQ -->|Yes| P\nQ -->|No| E\nE --> S', ['S', 'Ok?', 'Yes', 'No', 'P', 'E']],
  ['graph TD\nsubgraph One\nA\nend\nsubgraph Two\nB\nend\nS --> A\nS --> B', ['S', 'One', 'Two', 'A', 'B']],
])('draws %j from left to right as it is written', (code, words) => {
  const texts = [...renderMermaidSvg(code, COLORS).matchAll(/<text x="(.*?)" y="(.*?)"[^>]*>([^<]+)/g)];
  // Sorts by height, then from left to right where the heights are equal. "Yes" and "No" must
  // therefore share one y to be read before "P" and "E".
  const read = texts.sort((a, b) => +a[2]! - +b[2]! || +a[1]! - +b[1]!).map(([, , , text]) => text);
  expect(read).toEqual(words);
});
