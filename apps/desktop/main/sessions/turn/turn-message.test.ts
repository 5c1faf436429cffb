/*
 * Checks that a file badge still spans its own text after the turn message is built, with and
 * without a slash command ahead of it.
 */
import { expect, test } from 'vitest';
import { buildSessionRuntimeTurnMessage } from './turn-message';

test.each([' /review [file:/a.md] ', 'See [file:/a.md]'])('in %j the file keeps its badge', (message) => {
  const rawText = '[file:/a.md]';
  // Gives 9 for the first message and 4 for the second.
  const start = message.indexOf(rawText);
  const { runtimeText, userBadges } = buildSessionRuntimeTurnMessage({
    message,
    skills: [{ slug: 'review', sdkCommand: 'ostral-work:review' }],
    hasAttachments: false,
    existingBadges: [{ type: 'file', label: 'a.md', rawText, start, end: start + rawText.length }],
  });
  const badge = userBadges.find(({ type }) => type === 'file');
  expect(runtimeText.slice(badge?.start, badge?.end)).toBe(rawText);
});
