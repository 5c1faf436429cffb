/*
 * Checks the parsers from source text to result, through the two public entry points. Tables cover
 * the many spellings of edges, nodes and errors, and single tests cover behaviour that spans
 * several statements. Most flowchart cases go through a helper that supplies the header, so they
 * show just the statements under test.
 */
import { expect, test } from 'vitest';
import { parseDiagram, parseMermaid } from './parse';

const flowchart = (...lines: string[]) => parseMermaid(['graph TD', ...lines].join('\n'));

// Rows list only the fields that matter to them. In `A--oB` the capital after "o" makes it an end
// mark, whereas in `A--or-->B` the small letter makes "or" the label.
test.each([
  ['A-->B', { style: 'solid', hasArrowEnd: true }],
  ['A -- text --> B', { label: 'text', hasArrowEnd: true }],
  ['A --> |x| B', { label: 'x' }],
  ['A-. maybe .->B', { label: 'maybe', style: 'dotted' }],
  ['A == yes ==> B', { label: 'yes', style: 'thick' }],
  ['A ---> B;', { style: 'solid', hasArrowEnd: true }],
  ['A <--> B', { hasArrowStart: true, hasArrowEnd: true }],
  ['A === B', { style: 'thick', hasArrowEnd: false }],
  ['A o--o B', { hasArrowStart: true, hasArrowEnd: true }],
  ['A x-- no --x B', { label: 'no', hasArrowStart: true, hasArrowEnd: true }],
  ['A--oB', { hasArrowEnd: true }],
  ['A--or-->B', { label: 'or' }],
  ['A["f(x) [1]"]:::hot-->B', { hasArrowEnd: true }],
  ['A[rows[0] of f(x)] --> B(f(x))', { hasArrowEnd: true }],
])('reads the edge %s', (line, edge) => {
  // The array must match in length too, so a line that yields a second edge fails.
  expect(flowchart(line).edges).toMatchObject([{ source: 'A', target: 'B', ...edge }]);
});

test('reads several statements on a line, after the header and after front matter too', () => {
  // A semicolon ends a statement, except within a node's brackets or between the bars of an edge
  // label.
  const graph = parseMermaid('---\ntitle: Orders\n---\ngraph TD; A[x; y]-->B; B -->|a;b| C;\nC-->D;');
  expect(graph.edges.map(({ source, target }) => source + target)).toEqual(['AB', 'BC', 'CD']);
  expect(graph.nodes.get('A')?.label).toBe('x; y');
});

// A dot joins an id only when a letter, digit or underscore follows, so `svc.api` stays whole and
// `db.` gives `db`.
test.each([
  ['Début --> Fin', ['Début', 'Fin']],
  ['开始 --> 结束', ['开始', '结束']],
  ['svc.api -.-> db.', ['svc.api', 'db']],
  ['A ~~~ B', ['A', 'B']],
  ['A[/Read/] --> B[\\Write\\]', ['A', 'B']],
])('reads both nodes of %s', (line, ids) => {
  expect([...flowchart(line).nodes.keys()]).toEqual(ids);
});

test('reads names in quotes, style classes and lollipop interfaces', () => {
  const relation = (text: string) => parseDiagram(text);
  // Zoo and Open are never declared; being named in a relation is enough to make them records.
  expect(relation('classDiagram\nclass `Big Animal`\n`Big Animal` "1" --> Zoo\nZoo --() Open')).toMatchObject(
    {
      records: [{ id: 'Big Animal' }, { id: 'Zoo' }, { id: 'Open' }],
      relations: [{ source: 'Big Animal', sourceCardinality: '1' }, { targetEnd: 'interface' }],
    },
  );
  expect(relation('erDiagram\ndirection LR\nCAR:::hot ||--o{ "Test drive" : has')).toMatchObject({
    direction: 'LR',
    records: [{ id: 'CAR' }, { id: 'Test drive' }],
  });
});

test('joins groups pair by pair, and keeps hyphens in ids', () => {
  // Each source is paired with each target, one arrow at a time: two edges into C, then two out of
  // it.
  const { edges } = flowchart('a-1 & B --> C --> D & E');
  expect(edges.map(({ source, target }) => source + target)).toEqual(['a-1C', 'BC', 'CD', 'CE']);
});

// In `[/etc/hosts]` no slash stands before the closing bracket, so the opening slash belongs to
// the label and the shape is a rectangle.
test.each([
  ['A(((x)))', 'doublecircle', 'x'],
  ['A[(x)]', 'cylinder', 'x'],
  ['A[/x/]', 'parallelogram', 'x'],
  ['A[/etc/hosts]', 'rectangle', '/etc/hosts'],
  ['A["<b>R&amp;D</b> #quot;x#quot; #9829;"]', 'rectangle', 'R&D "x" ♥'],
  ['A{"one<br/>two"}', 'diamond', 'one\ntwo'],
])('reads the node %s', (line, shape, label) => {
  expect(flowchart(line).nodes.get('A')).toEqual({ id: 'A', shape, label });
});

test('names a node also behind the edge that mentions it first', () => {
  const labels = (text: string) => [...parseMermaid(text).nodes.values()].map(({ label }) => label);
  // The bare mention in the edge labels A with its id. The first bracketed text replaces that, and
  // the later `A(Other)` changes nothing.
  expect(labels('graph TD\nA --> B\nA[Start]\nA(Other)\nB{End?} --> A')).toEqual(['Start', 'End?']);
  expect(labels('stateDiagram\na --> b\na: Waiting\nb --> a\nstate "All done" as b')).toEqual([
    'Waiting',
    'All done',
  ]);
});

test('nests subgraphs, merges styles and makes no node of a statement it does not draw', () => {
  const graph = flowchart(
    'subgraph My Group',
    'subgraph sg [Title]',
    'direction lr',
    'A',
    'end',
    'B',
    'end',
    'style A fill:#f9f',
    'style A stroke:#333;',
    'linkStyle 0 stroke:#f00',
    'click A cb',
  );
  // The title's space becomes an underscore in the id, and B belongs to the outer group because it
  // follows the inner `end`.
  expect(graph.subgraphs).toMatchObject([
    { id: 'My_Group', nodeIds: ['B'], children: [{ id: 'sg', label: 'Title', direction: 'LR' }] },
  ]);
  expect(graph.nodeStyles.get('A')).toEqual({ fill: '#f9f', stroke: '#333' });
  // Neither `linkStyle` nor `click` may leave a node behind.
  expect([...graph.nodes.keys()]).toEqual(['A', 'B']);
});

test('gives each [*] its own state, and a composite no node', () => {
  const graph = parseMermaid('stateDiagram-v2\n[*]-->Busy\nstate Busy {\n[*] --> A: go\n}\nBusy --> [*]');
  // Busy is an edge end before its block opens, yet must not remain as a node. The start inside it
  // gets a number to stay distinct from the outer one.
  expect([...graph.nodes.keys()]).toEqual(['_start', '_start2', 'A', '_end']);
  expect(graph.subgraphs).toMatchObject([{ id: 'Busy', nodeIds: ['_start2', 'A'] }]);
});

test('reads sequence messages between hyphenated names', () => {
  // The first colon ends the names, so the arrow in `a->b` is label text. The plus sign adds an
  // activation step after its message.
  expect(parseDiagram('sequenceDiagram\nweb-xhr-->>+api: a->b\napi-xweb-xhr: no')).toMatchObject({
    steps: [
      { from: 'web-xhr', to: 'api', label: 'a->b', lineStyle: 'dashed', arrowHead: 'filled' },
      { type: 'activate', participant: 'api' },
      { from: 'api', to: 'web-xhr', arrowHead: 'open' },
    ],
  });
});

// The expected text need only occur within the error message, which is why `no classes` suffices.
test.each([
  [' \n%% comment', 'Empty mermaid diagram'],
  ['pie', 'Invalid mermaid header: "pie". Expected "graph TD", "flowchart LR", "stateDiagram-v2", etc.'],
  ['classDiagram\n???', 'no classes'],
])('refuses %j', (text, message) => {
  expect(() => parseDiagram(text)).toThrow(message);
});
