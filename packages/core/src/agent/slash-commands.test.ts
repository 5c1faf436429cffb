/*
 * Passes typed text through the rewrite, and the expected outcome on to the bypass check, then
 * tests which commands in a text earn badges.
 */
import { expect, test } from 'vitest';
import {
  buildSlashSkillBadges,
  normalizeSkillSlashCommandForSdk,
  shouldBypassOstralContextForSlashInvocation,
} from './slash-commands';

const skills = [{ slug: 'brew', sdkCommand: 'studio:brew', displayLabel: 'Brew' }];

test.each([
  [' /BREW green tea', '/studio:brew green tea', false],
  ['/studio:brew', '/studio:brew', false],
  ['/compact', '/compact', true],
  ['/goal ship it', '/goal ship it', false],
  ['/unknown', '/unknown', false],
  ['please /brew ', 'please /brew ', false],
])('%j goes out as %j', (typed, sent, isBare) => {
  expect(normalizeSkillSlashCommandForSdk(typed, skills)).toMatchObject({
    sdkMessage: sent,
    changed: typed !== sent,
  });
  expect(shouldBypassOstralContextForSlashInvocation(sent, skills, false)).toBe(isBare);
  expect(shouldBypassOstralContextForSlashInvocation(sent, skills, true)).toBe(false);
});

test('only commands that stand alone get a badge', () => {
  // "a/brew" lacks the blank in front and "/brew," has a comma behind, so neither matches.
  // "/other:brew" is found by the slug after its colon; its 11 characters from 14 end at 25.
  expect(buildSlashSkillBadges('a/brew /brew, /other:brew', skills)).toEqual([
    { type: 'skill', label: 'Brew', rawText: '/other:brew', start: 14, end: 25 },
  ]);
});
