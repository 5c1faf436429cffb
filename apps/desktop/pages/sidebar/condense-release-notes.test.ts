/*
 * Covers order, dropped sections, hashes and the fallback. "(ABC1234)" stays because the hash
 * pattern is lower case only; the second case has no section left to show.
 */
import { expect, test } from 'vitest';
import { condenseReleaseNotes } from './condense-release-notes';

test.each([
  [
    'Intro\n## Bug Fixes\n- fix (abc1234, 1234567)\n## Stats\n9 files\n## Features\n- new (ABC1234)',
    'Intro\n\n## Features\n\n- new (ABC1234)\n\n## Bug Fixes\n\n- fix',
  ],
  ['## Features\n\n## Stats\n9 files\n', '## Features\n\n## Stats\n9 files'],
])('condenses %j', (notes, expected) => {
  expect(condenseReleaseNotes(notes)).toBe(expected);
});
