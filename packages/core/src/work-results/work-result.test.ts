/*
 * Checks how a tool call becomes a work result, and how a link gets its label.
 */
import { expect, test } from 'vitest';
import { parseWorkResultToolCall } from './work-result';
import { recognizeWorkResultLink } from './work-result-link';

test.each([
  [
    { filePath: ' /a.pdf ', title: ' A ', summary: ' ' },
    { variant: 'file', filePath: '/a.pdf', title: 'A' },
  ],
  [
    { url: 'HTTPS://x.test', filePath: ' ' },
    { variant: 'link', url: 'HTTPS://x.test' },
  ],
  [{ url: 'https://x.test', filePath: '/a' }, null],
  [{ url: 'javascript:alert(1)' }, null],
])('parses %j', (input, artifact) => {
  // Strict equality also fails on a key that is present but undefined, so the blank summary has to
  // be left out altogether.
  expect(parseWorkResultToolCall('mcp__session__present_work_result', input)).toStrictEqual(artifact);
});

// The near misses matter here: a calendar path on another Google host, and a host that merely ends
// in "github.com".
test.each([
  ['https://docs.google.com/spreadsheets/d/1', 'Google Sheet'],
  ['https://docs.google.com/calendar', 'docs.google.com'],
  ['https://www.google.com/calendar/r', 'Google Calendar'],
  ['https://team.notion.so/p', 'Notion page'],
  ['https://www.notgithub.com/', 'notgithub.com'],
  ['nonsense', 'Link'],
])('labels %s as %s', (url, label) => {
  expect(recognizeWorkResultLink(url).serviceLabel).toBe(label);
});
