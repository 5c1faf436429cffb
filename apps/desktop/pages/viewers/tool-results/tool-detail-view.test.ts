/*
 * Checks which view a finished tool call resolves to, and so exercises the result parsers through
 * resolveToolDetailView. Each row gives a tool name, a result and the part of the view that
 * matters. Properties a row does not name are not compared, but a list must match in length.
 */
import { expect, test } from 'vitest';
import { resolveToolDetailView } from './tool-detail-view';

/**
 * Server slug "slack-2" and tool slug "slack_send_message". The label expected below shows the
 * account taken from the first and the repeated prefix gone from the second.
 */
const MCP = 'mcp__slack-2__slack_send_message';

// "READ" shows that the case of a tool name does not matter. The rows with fields as an empty list
// demand that there be no fields at all, not merely that they go unchecked.
test.each<[string, unknown, object]>([
  [
    'READ',
    { file: { content: 'a\nb', startLine: 10, numLines: 2, totalLines: 80 } },
    { type: 'code', content: 'a\nb', startLine: 10 },
  ],
  [
    'Read',
    '5\ta\n6\t\n7\t8\tb\n\n<system-reminder>x</system-reminder>',
    { content: 'a\n\n8\tb', startLine: 5 },
  ],
  ['Read', '1\ta\n2\tb\n\n[This file is not valid UTF-8]', { content: 'a\nb', startLine: 1 }],
  [
    'Read',
    '1\ta\n2\tb\n\n<system-reminder>\n[Truncated: PARTIAL view — /a: showing lines 1-2 of 900 total (9 tokens)]\n</system-reminder>',
    { content: 'a\nb', numLines: 2, totalLines: 900 },
  ],
  ['Read', '2024\tbudget\n2019\told', { content: '2024\tbudget\n2019\told' }],
  ['Bash', { stdout: 'ok', stderr: 'warn', interrupted: true }, { output: 'ok\nwarn', exitCode: 130 }],
  ['Bash', 'Exit code 2\nno such file', { exitCode: 2 }],
  ['Bash', 'The last run ended with Exit code: 1', { exitCode: undefined }],
  ['Grep', 'a.ts', { command: 'grep "" . --files_with_matches', output: 'a.ts' }],
  [
    'Glob',
    { filenames: ['a', 'b'], numFiles: 0, truncated: true },
    { description: 'Find files matching "*" (2 files (truncated))' },
  ],
  [
    'WebSearch',
    'Links: [{"title":"T","url":"https://www.a.com/x"}]',
    { content: '**Links:**\n- [a.com - T](https://www.a.com/x)' },
  ],
  ['Edit', 'updated', { type: 'multi-diff', changes: [{ filePath: 'unknown' }] }],
  [
    MCP,
    { successful: false },
    {
      label: 'Slack (account 2) · Send Message',
      headline: 'Send Message failed',
      icon: 'failure',
      fields: [],
    },
  ],
  [
    MCP,
    { successful: true, data: { id: '42', userId: 7 } },
    {
      headline: 'Send Message succeeded',
      fields: [
        { label: 'Id', mono: true },
        { label: 'User Id', mono: false },
      ],
    },
  ],
  [
    MCP,
    { total_count: 42, issues: [{ title: 'Fix login', number: 12 }] },
    { headline: '42 issues · first: #12 Fix login', subtitle: '42 issues · showing 1' },
  ],
  [MCP, [{ type: 'text', text: '{"response":[]}' }], { headline: 'No results' }],
  [
    MCP,
    'ERROR: Acme returned an error. Upstream error: [{"message":"No  way"}]',
    { fields: [{ value: 'Acme' }, { value: 'No way' }] },
  ],
  [
    MCP,
    'Error: result (120,500 characters) exceeds',
    { headline: 'Result truncated — 120,500 chars exceeded token cap' },
  ],
  [MCP, '', { type: 'generic', content: '{}' }],
  ['Other', [1], { type: 'json', data: [1] }],
  ['Other', '{broken}', { type: 'generic' }],
])('%s answering %j', (toolName, result, view) => {
  // A result reaches the resolver as text, so strings pass unchanged and other values are
  // serialized.
  const content = typeof result === 'string' ? result : JSON.stringify(result);
  // The empty input brings out the defaults: "." as the path for Grep, "*" as the pattern for
  // Glob, and "{}" as the content shown for an empty MCP result. No error is set, so Bash calls
  // count as successful, and "Exit code: 1" within a sentence is not taken for their code.
  expect(resolveToolDetailView({ id: 'call', toolName, toolInput: {}, content })).toMatchObject(view);
});
