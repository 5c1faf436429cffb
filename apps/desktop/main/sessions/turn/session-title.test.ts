/*
 * Checks what is stripped from a title, where it is cut and when a fork gets a fixed name.
 */
import { expect, test } from 'vitest';
import { buildForkSessionTitle, buildInitialSessionTitle } from './session-title';

test.each([
  ['Read [file:/a b.txt] from\n[source:gmail] <b>now</b>', 'Read from now'],
  ['<edit_request>\nhidden\n</edit_request>[skill:My work:triage] Fix it', 'Fix it'],
  ['a'.repeat(50), 'a'.repeat(50)],
  [`${'a'.repeat(49)}😀`, `${'a'.repeat(49)}…`],
  ['ask@plan!', 'ask $& Plan !'],
])('titles %j', (message, title) => {
  expect(
    buildInitialSessionTitle(message, [
      { type: 'file', rawText: '@plan', label: '$& Plan', start: 3, end: 8 },
    ]),
  ).toBe(title);
});

test.each([
  [{ name: 'New chat', preview: 'Hello' }, 'Fork: Conversation'],
  [{ preview: 'Hello' }, 'Fork: Hello'],
  [{ name: `${'a'.repeat(65)} tail` }, `Fork: ${'a'.repeat(65)}`],
])('titles the fork of %j', (source, title) => {
  expect(buildForkSessionTitle(source)).toBe(title);
});
