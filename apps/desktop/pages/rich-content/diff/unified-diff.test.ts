/*
 * Checks the patch helpers on text with missing or wrong hunk headers, and the word marks on
 * tokens that end inside a word.
 */
import {
  countUnifiedDiffChanges,
  parsePatchFiles,
  withDiffHunkHeader,
} from '@ostral/core/blocks/unified-diff';
import { expect, test } from 'vitest';
import { changedWords, splitAtMarks } from './word-marks';

test.each([
  [' a\n-b\n-c\n+d', '--- a/file\n+++ b/file\n@@ -1,3 +1,2 @@\n a\n-b\n-c\n+d'],
  ['--- a/x\n+++ b/x\n-b\n+d', '--- a/x\n+++ b/x\n@@ -1,1 +1,1 @@\n-b\n+d'],
  ['@@ -4 +4 @@\n-b', '@@ -4 +4 @@\n-b'],
])('makes a patch of %j', (text, patch) => {
  expect(withDiffHunkHeader(text)).toBe(patch);
});

test('reads every line whatever the header counts, and tells files apart', () => {
  // The header counts one line per side, but two are added. `--- note` is the removed line `--
  // note`, not a file header.
  const patch = 'diff --git a/a.sql b/a.sql\n--- a/a.sql\n+++ b/a.sql\n@@ -7,1 +7,1 @@\n--- note\n+b\n+c\n';
  expect(countUnifiedDiffChanges(patch)).toEqual({ additions: 2, deletions: 1 });
  expect(countUnifiedDiffChanges(' ')).toBeUndefined();
  const files = parsePatchFiles(patch + patch.replaceAll('a.sql', 'b.sql'));
  expect(files.map(({ name }) => name)).toEqual(['a.sql', 'b.sql']);
  // Numbering starts at the header's 7, so `b` is 7 and `c` is 8.
  expect(files[0]?.hunks[0]?.lines.at(-1)).toEqual({ kind: 'addition', text: 'c', newNumber: 8 });
});

test('marks a changed word across the highlighter’s runs', () => {
  const added = { kind: 'addition', text: 'let total = 2' } as const;
  const marks = changedWords([{ kind: 'deletion', text: 'let sum = 2' }, added]);
  // `total` covers offsets 4 to 9 and the first token ends at 6, hence two marked pieces.
  const pieces = splitAtMarks([{ text: 'let to' }, { text: 'tal = 2' }], marks.get(added));
  expect(pieces.map(({ text, changed }) => (changed ? `[${text}]` : text)).join('')).toBe(
    'let [to][tal] = 2',
  );
});
