import { expect, test } from 'vitest';
import { stripMarkdown } from './strip-markdown';

test.each([
  [
    '## Done\n\n1. **See** [the file](https://a.example)\n- [x] _and_ `npm test`',
    'Done See the file and npm test',
  ],
  ['| Item | Price |\n|:--|--:|\n| Tea | 2*3 |', 'Item | Price Tea | 2*3'],
  ['ld** and snake_case, see [the plan](https://a.exa', 'ld and snake_case, see the plan'],
])('leaves the words of %j', (text, words) => expect(stripMarkdown(text)).toBe(words));
