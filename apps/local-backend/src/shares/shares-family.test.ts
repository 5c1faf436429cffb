import { startSignedInBackend } from '@ostral/testkit/local-backend';
import { expect, test } from 'vitest';

const questions = [{ question: 'Which city?', options: [{ label: 'Porto' }, { label: 'Faro' }] }];

const says = (type: 'user' | 'assistant', ...content: object[]) => ({ type, message: { content } });
const text = (text: string) => ({ type: 'text', text });
const call = (name: string, input: object = {}) => ({ type: 'tool_use', id: name, name, input });
const result = (id: string, content: string) => ({ type: 'tool_result', tool_use_id: id, content });

test('a shared chat is drawn, and tells neither what tools were given nor what they found', async () => {
  const backend = await startSignedInBackend();
  const entries = [
    says('user', text('[skill:plan] *it* <b>now</b>')),
    { ...says('user', text('Hidden context')), isSynthetic: true },
    says('assistant', call('Read', { file_path: 'secret.txt' }), call('mcp__crm__find_deals')),
    says('user', result('Read', 'secret words')),
    says(
      'assistant',
      call('mcp__session__present_work_result', { filePath: '/secret/a.xlsx', title: 'Budget' }),
    ),
    says('assistant', call('AskUserQuestion', { questions })),
    says('user', result('AskUserQuestion', 'User has answered: "Which city?"="Porto".')),
    says(
      'assistant',
      text(
        '# Plan\nVoss & Partner\nHamburg<br>\nPort\n\n| a | **b** |\n|---|---|\n| 2*3<br>m | `2\\|3` |\n\n- [site](https://a.example) [x](javascript:x)\n\n15. May\n1. June',
      ),
      text(
        '[file](/home/ada/my plan.md) <script>alert(1)</script> ![chart](https://a.example/a.png)\n\n12. Ski\n13. Test',
      ),
    ),
    says(
      'assistant',
      text(
        '```chart\n{"type":"bar","title":"Prices","xAxis":{"key":"year"},"yAxis":{"unit":"€"},"series":[{"key":"price"}],"data":[{"year":2024,"price":1200}]}\n```',
      ),
      text(
        '```datatable\n{"title":"Halls","columns":[{"key":"rise","label":"Rise","type":"percent"}],"rows":[{"rise":0.05}]}\n```',
      ),
      text('```datatable\n{"src":"/secret/rows.json","columns":["rise"]}\n```'),
      text('| No. |\n|---|\n| 0042 |\n\n```diff\n-900\n+950\n```'),
      text(
        '```pdf-preview\n{"items":[{"src":"/secret/a.pdf"},{"src":"/secret/b.pdf","label":"Offer"}]}\n```',
      ),
    ),
    says('assistant', text('Half is $$\\frac{1}{2}$$:\n\n$$\n\\sqrt{4}=2\n$$\n\n$$\\frac{$$')),
    { ...says('user'), ostral: { attachments: [{ name: 'Exam.pdf', storedPath: '/secret/Exam.pdf' }] } },
    { type: 'assistant' },
  ];
  const shared = await backend.send('POST', '/s/api', { id: 'c', name: 'Trip', entries });
  const { url } = (await shared.json()) as { url: string };
  const page = await (await fetch(url)).text();
  expect(page).toContain('<td sdnum="1033;0;@" style="mso-number-format:&quot;\\@&quot;">0042</td>');
  const body = page.slice(page.indexOf('<body>')).replace(/ (?:sdnum|sdval|style)="[^"]*"/g, '');

  for (const part of [
    '/plan *it* &lt;b&gt;now',
    '<span class="count">2</span> Find Deals',
    '<li>Reading File</li>',
    '<dt>Which city?</dt><dd>Porto</dd>',
    '<p class="result">Budget</p>',
    '>15.\u00a0</span>May</li>',
    '>1.\u00a0</span>June</li>',
    '<caption>Prices</caption><thead><tr><th>year</th><th>price (€)</th></tr></thead><tbody><tr><td>2024</td><td>1,200</td>',
    '<th>Rise</th></tr></thead><tbody><tr><td>+5.0%</td>',
    '<p class="result">rows.json</p>',
    '<pre><code><del>900</del>\n<ins>950</ins>',
    '<p class="result">a.pdf, Offer</p>',
    '<h1 dir="auto">Plan</h1>',
    'Voss &amp; Partner<br/>\nHamburg<br/>\nPort</p>',
    '<th><strong>b</strong></th>',
    '<td>2*3<br/>\nm</td><td><code>2|3</code>',
    '<a href="https://a.example" rel="noreferrer">site</a> x',
    'file &lt;script&gt;alert(1)&lt;/script&gt; chart',
    '>13.\u00a0</span>Test</li>',
    '<mfrac><mn>1</mn><mn>2</mn></mfrac>',
    'display="block"><semantics><mrow><msqrt>',
    '<code>\\frac{</code>',
    '>Exam.pdf</section>',
  ])
    expect(body).toContain(part);
  expect(body).not.toMatch(/secret|Hidden|<script|<img|<ol|AskUserQuestion/);
});
