/*
 * Times the drawing of 100 Mermaid diagrams of five kinds and reports the median round. The floor
 * is a fixed budget of 500 ms and not a measurement, so a ratio of 1 means that the budget is just
 * used up.
 */
import { renderMermaidSvg } from '@ostral/mermaid/render';
import { test } from '@playwright/test';
import { median, ROUNDS, report, timed } from './sampling';

const DIAGRAMS = 100;
const BUDGET_MS = 500;

const COLOURS = {
  bg: '#ffffff',
  fg: '#111111',
  accent: '#3366ff',
  line: '#666666',
  muted: '#888888',
  surface: '#f4f4f4',
  border: '#cccccc',
};

const SOURCES = [
  `flowchart TD
    A[Order] --> B{In stock?}
    B -->|yes| C[Pack] --> E[Ship] --> F([Done])
    B -->|no| D[Reorder] --> B`,
  `stateDiagram-v2
    [*] --> Idle
    Idle --> Running: send
    Running --> Waiting: question
    Waiting --> Running: answer
    Running --> [*]`,
  `sequenceDiagram
    User->>App: Send
    App->>Model: Request
    loop each delta
      Model-->>App: Text
    end
    App-->>User: Reply`,
  `classDiagram
    Shape <|-- Circle
    Shape <|-- Square
    Canvas o-- Shape
    Shape : +area() number`,
  `erDiagram
    CUSTOMER ||--o{ ORDER : places
    ORDER ||--|{ LINE : holds
    PRODUCT ||--o{ LINE : fills`,
];

function drawAll(): void {
  // Each pass draws all five sources, so 100 diagrams take 20 passes. A count that five does not
  // divide is rounded up: 102 would draw 105.
  for (let drawn = 0; drawn < DIAGRAMS; drawn += SOURCES.length) {
    for (const source of SOURCES) renderMermaidSvg(source, COLOURS);
  }
}

test('drawing diagrams', async () => {
  // The rounds run one after another, and the median keeps a single slow one, such as a first
  // round with cold code, from setting the figure.
  const work = median(Array.from({ length: ROUNDS }, () => timed(drawAll)));
  await report({ name: 'diagrams', unit: 'ms', work, floor: BUDGET_MS });
});
