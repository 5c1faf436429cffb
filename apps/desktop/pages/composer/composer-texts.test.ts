/*
 * Pins the exact wording of small text helpers of the composer at their edge cases.
 */
import { expect, test } from 'vitest';
import { namePastedFile } from './attachments/pasted-names';
import { reflowNumberedRuns } from './goal/goal-reason';
import { describeContextUsage } from './toolbar/context-usage';
import { formatFolderLocation } from './working-directory/folder-paths';

// A folder that merely begins with the same letters as the home, such as /home/meg, is not taken
// to be inside it.
test.each([
  ['/home/me/projects/app', 'in projects/app'],
  ['/home/me', 'in /'],
  ['/home/meg/app', 'in /home/meg/app'],
])('%s is %s', (path, location) => {
  expect(formatFolderLocation(path, '/home/me')).toBe(location);
});

// The items 3 and 4 become lines that keep their numbers; 1 and 3 stay in the sentence.
test.each([
  ['Missing: (3) tests; (4) docs. Try again.', 'Missing: \n3. tests\n4. docs.\n\n Try again.'],
  ['Only (1) this and (3) that', 'Only (1) this and (3) that'],
])('reflows %j', (text, expected) => {
  expect(reflowNumberedRuns(text)).toBe(expected);
});

// 210,000 of 200,000 would be 105%, but the text stops at 99%.
test.each([
  [210_000, 200_000, '99%'],
  [45_200, undefined, '45k'],
  [0, 200_000, undefined],
])('%i of %s tokens show as %s', (inputTokens, contextMaxTokens, text) => {
  expect(describeContextUsage({ inputTokens, contextMaxTokens, isCompacting: false })?.text).toBe(text);
});

test('a pasted picture is numbered on from the highest', () => {
  expect(namePastedFile({ name: 'image.png', type: 'image/png' }, [{ name: 'pasted-image-3.jpeg' }])).toBe(
    'pasted-image-4.png',
  );
});
