/*
 * Checks the usage statistics against real files in a fresh config folder, first with nothing
 * stored and then with two session sidecars and one engine transcript. The last test calls two of
 * the figure functions directly, with dates and ages picked for their edge cases.
 */
import { join } from 'node:path';
import { useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { assistantEntry, userEntry } from '@ostral/shared/sessions/entries.fixture';
import { writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { getDefaultWorkspacesDir } from '@ostral/shared/workspaces/workspace-paths';
import { expect, test } from 'vitest';
import { writeEngineTranscript } from '../store/store.fixture';
import { computeAvgMessagesPerWeek, computeLongestStreakDays } from './activity-figures';
import { getUsageStats } from './usage-stats';

useFreshConfigFolder();

const DAY = 86_400_000;
/**
 * Months count from zero, so 2 is March. Local noon gives the same day key in whatever time zone
 * the test runs.
 */
const noon = (day: number) => new Date(2025, 2, day, 12).getTime();

function storeSession(sessionId: string, fields: object): void {
  const sidecar = JSON.stringify({ schemaVersion: 1, sessionId, ...fields });
  writeFiles(getDefaultWorkspacesDir(), { [`w/sessions/${sessionId}/session.ostral.json`]: sidecar });
}

test('counts the sessions, messages and apps on disk', async () => {
  expect(await getUsageStats()).toMatchObject({
    totalSessions: 0,
    firstSessionAt: null,
    busiestDay: null,
    longestStreakDays: 0,
    topApps: [],
  });

  const tools = assistantEntry('a', '');
  // Gmail is expected three times: from two accounts, whose servers differ by the suffix, and from
  // a session tool with its prefix. The Apple Notes, action card and Bash calls must count for no
  // app.
  tools.message.content = [
    'mcp__gmail__send',
    'mcp__gmail-2__send',
    'mcp__session__gmail_x',
    'mcp__session__youtube_x',
    'mcp__session__apple_notes_x',
    'mcp__action_cards__create_action_card',
    'Bash',
  ].map((name) => ({ type: 'tool_use', id: name, name, input: {} }));
  const sdkCwd = join(getDefaultWorkspacesDir(), 'w');
  const sdkSessionId = writeEngineTranscript(sdkCwd, [userEntry('u', 'Hello'), tools]);
  // The sidecars hold no lastMessageAt, so lastUsedAt stands in. Session one falls on March 1 and
  // 4, session two on March 4 and 5: the 4th has two sessions, and the 4th and 5th make the streak
  // of 2.
  storeSession('one', { createdAt: noon(1), lastUsedAt: noon(4), sdkSessionId, sdkCwd });
  storeSession('two', { createdAt: noon(4), lastUsedAt: noon(5), hidden: true });

  expect(await getUsageStats()).toMatchObject({
    totalSessions: 2,
    firstSessionAt: noon(1),
    userMessages: 1,
    assistantMessages: 1,
    longestStreakDays: 2,
    busiestDay: { dateKey: '2025-03-04', sessionCount: 2 },
    topApps: [
      { slug: 'gmail', label: 'Gmail', toolCount: 3 },
      { slug: 'youtube', label: 'YouTube', toolCount: 1 },
    ],
  });
});

test('a streak runs across a clock change, and a young account counts as one week old', () => {
  // The keys come unsorted, and the gap before April 2 ends the streak at 3.
  expect(computeLongestStreakDays(['2025-03-31', '2025-03-29', '2025-03-30', '2025-04-02'])).toBe(3);
  expect(computeAvgMessagesPerWeek(10, 0, 3 * DAY)).toBe(10);
  // Two weeks give 5 / 2 = 2.5, which rounds up to 3.
  expect(computeAvgMessagesPerWeek(5, 0, 14 * DAY)).toBe(3);
});
