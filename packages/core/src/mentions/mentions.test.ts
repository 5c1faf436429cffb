/*
 * Checks mentions from both sides: bracketed tokens read by their patterns, and app names found in
 * free text. The app tests build their items with the real builder, so they cover the aliases and
 * the search together.
 */
import { expect, test } from 'vitest';
import { findAppMentions } from './app-mention-badges';
import { buildAppMentionItems } from './app-mention-items';
import { extractMentionBadges, extractMessageReferences } from './mention-tokens';

const app = (name: string, ...labels: string[]) => ({
  id: name.toLowerCase(),
  name,
  status: 'connected',
  connectedAccounts: labels.map((label, accountIndex) => ({ label, accountIndex, state: 'connected' })),
});

test('tokens name known skills and sources, and any path', () => {
  // "[skill:a:b:c]" is no token, since only one part may stand before the slug, so "c" is missing
  // although it is known. "/a/" ends in an empty part and is labelled with its whole path.
  const text =
    '[skill:My Workspace:brief] [skill:a:b:c] [skill:gone] [source:x] [source:x] [file:/a/b.txt] [folder:/a/]';
  expect(extractMessageReferences(text, ['brief', 'c'], ['x'])).toEqual({
    skills: ['brief'],
    sources: ['x'],
    files: ['/a/b.txt'],
    folders: ['/a/'],
  });
  const badges = extractMentionBadges(text, [
    { slug: 'brief', metadata: { name: 'Brief', description: '' } },
  ]);
  expect(badges.map(({ label }) => label)).toEqual(['Brief', 'b.txt', '/a/']);
  for (const { start, end, rawText } of badges) expect(text.slice(start, end)).toBe(rawText);
});

test('aliases stay unique across accounts and apps of one name', () => {
  // Both Slack labels shorten to "acme" and clash. "Off" has no accounts, so its own failed status
  // keeps it out.
  const items = buildAppMentionItems([
    app('Slack', 'https://acme.slack.com/home', 'acme'),
    app('Drive'),
    app('Drive'),
    { ...app('Off'), status: 'failed' },
  ]);
  expect(items.map(({ matchAliases }) => matchAliases)).toEqual([
    ['@Slack - acme', '@slack-acme'],
    ['@Slack - acme (2)', '@slack-acme-2'],
    ['@Drive'],
    ['@Drive (2)'],
  ]);
});

test.each([
  ['Ask @gmail-work.', [[4, '@gmail-work', 'Gmail - Work']]],
  ['mail@notion', []],
  ['@Notion - Team', [[0, '@Notion - Team', 'Notion - Team']]],
  ['İİ (@Notion) please', [[4, '@Notion', 'Notion - Team']]],
])('finds the apps in %j', (text, expected) => {
  const items = buildAppMentionItems([app('Gmail', 'Work', 'Home'), app('Notion', 'Team')]);
  expect(findAppMentions(text, items).map(({ start, rawText, label }) => [start, rawText, label])).toEqual(
    expected,
  );
});
