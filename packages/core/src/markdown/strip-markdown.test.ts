/*
 * Compares the single line of words made from whole texts and from pieces cut off midway; a
 * preview also drops code blocks, HTML comments and struck words before the marks are stripped.
 */
import { expect, test } from 'vitest';
import { markdownPreview } from './markdown-preview';
import { stripMarkdown } from './strip-markdown';

test.each([
  [
    '## Done\n\n1. **See** [the file](https://a.example)\n- [x] _and_ `npm test`',
    'Done 1. See the file and npm test',
  ],
  ['| Item | Price |\n|:--|--:|\n| Tea | 2*3 * 4, 3\\*4\\*5 |\n\n***', 'Item | Price Tea | 2*3 * 4, 3*4*5'],
  ['- one\n+ two\n* three', 'one two three'],
  ['_Fill_ in: ___/12 and (____)', 'Fill in: ___/12 and (____)'],
  ['ld** and snake_case, see [the plan](https://a.exa', 'ld and snake_case, see the plan'],
])('leaves the words of %j', (text, words) => expect(stripMarkdown(text)).toBe(words));

// With only its tildes removed, "~~3%~~8%" would read 3%8%. In "5 ~~ 6" a blank follows the
// tildes, so nothing counts as struck.
test.each([
  ['Here **it** is:\n\n```chart\n{"type":"bar"}\n```\n\nDone.', 'Here it is:'],
  ['## Fix #12\n\n<!-- ostral:task-user-updates -->\n## User updates\n\n- Hi', 'Fix #12'],
  ['At most ~~3%~~8%, 5 ~~ 6', 'At most 8%, 5 6'],
  [null, ''],
])('previews %j as %j', (text, preview) => expect(markdownPreview(text)).toBe(preview));
