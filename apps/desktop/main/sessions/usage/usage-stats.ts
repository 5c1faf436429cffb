/*
 * Gathers the usage statistics by listing the sessions of the workspace folders and then reading
 * their transcripts. The session list alone yields the stamps, the day figures and the date of the
 * first session. The transcripts yield message counts and tool calls per app, which a fixed number
 * of concurrent readers add to one shared tally. getUsageStats joins both halves, since the weekly
 * average needs the message count from one and the first date from the other.
 */
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import type { AppUsage, UsageStats } from '@ostral/core/sessions/usage-stats';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { isUserMessage } from '@ostral/core/transcript/turns';
import { sessionLog } from '@ostral/shared/logging/logger';
import { readSdkTranscriptFromBinding } from '@ostral/shared/sessions/engine/read-transcript';
import type { SessionMetadata } from '@ostral/shared/sessions/session-metadata';
import { listSessions } from '@ostral/shared/sessions/storage';
import { getDefaultWorkspacesDir } from '@ostral/shared/workspaces/workspace-paths';
import { resolveBundledIntegrationLogo } from '../tool-display/integration-logos';
import {
  computeAvgMessagesPerWeek,
  computeLongestStreakDays,
  countSessionsByDay,
  findBusiestDay,
} from './activity-figures';
import { extractAppFromToolName, resolveAppLabel } from './tool-apps';

const MAX_CONCURRENT_READS = 32;
const TOP_APP_COUNT = 5;

interface Tally {
  userMessages: number;
  assistantMessages: number;
  toolCallsByApp: Map<string, number>;
}

/**
 * A workspace whose listing throws is logged and left out, so one broken folder does not cost the
 * figures of the others. Without a workspaces folder the result is empty.
 */
function listStoredSessions(): SessionMetadata[] {
  const workspacesDir = getDefaultWorkspacesDir();
  if (!existsSync(workspacesDir)) return [];
  return readdirSync(workspacesDir, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .flatMap(({ name }) => {
      const rootPath = join(workspacesDir, name);
      try {
        return listSessions(rootPath);
      } catch (error) {
        sessionLog.warn(`Failed to list sessions in ${rootPath} for usage stats:`, error);
        return [];
      }
    });
}

function countEntry(tally: Tally, entry: SessionEntry): void {
  // A user message without visible text is not counted, whereas an assistant entry counts even if
  // it holds nothing but tool calls.
  if (isUserMessage(entry) && visibleSessionEntryText(entry)) tally.userMessages += 1;
  if (entry.type !== 'assistant') return;
  tally.assistantMessages += 1;
  for (const block of blocksOf(entry)) {
    // Yields false for a block that is no tool call and undefined for a tool without an app, and
    // the check below drops both.
    const app = block.type === 'tool_use' && extractAppFromToolName(block.name);
    if (app) tally.toolCallsByApp.set(app, (tally.toolCallsByApp.get(app) ?? 0) + 1);
  }
}

async function scanSessionEntries(sessions: readonly SessionMetadata[]): Promise<Tally> {
  const tally: Tally = { userMessages: 0, assistantMessages: 0, toolCallsByApp: new Map() };
  // The readers share one iterator, so each session is claimed once.
  const unclaimed = sessions.values();
  // A session without an SDK session id has no transcript to read. It adds no messages, but still
  // counts in totalSessions and in the day figures.
  const read = async () => {
    for (const { sdkSessionId, sdkCwd } of unclaimed) {
      if (!sdkSessionId) continue;
      for (const entry of await readSdkTranscriptFromBinding({ sdkSessionId, sdkCwd }))
        countEntry(tally, entry);
    }
  };
  // Array.from starts the readers at once, and each takes its next session when it has finished
  // the last. With fewer sessions than readers, the surplus ones find the iterator spent and end.
  // They can share the tally because countEntry runs without awaiting, so no two updates
  // interleave.
  await Promise.all(Array.from({ length: MAX_CONCURRENT_READS }, read));
  return tally;
}

/**
 * Apps with equal counts are ordered by label, which keeps the ranking steady between calls. Logos
 * are looked up after the cut, so not for apps that drop out.
 */
function rankApps(toolCallsByApp: ReadonlyMap<string, number>): AppUsage[] {
  return [...toolCallsByApp]
    .map(([slug, toolCount]) => ({ slug, label: resolveAppLabel(slug), toolCount }))
    .sort((a, b) => b.toolCount - a.toolCount || a.label.localeCompare(b.label))
    .slice(0, TOP_APP_COUNT)
    .map((app) => ({ ...app, iconDataUrl: resolveBundledIntegrationLogo(app.slug) ?? null }));
}

/** Computed afresh from disk, over every workspace folder. */
export async function getUsageStats(): Promise<UsageStats> {
  const sessions = listStoredSessions();
  const stamps = sessions.map(({ createdAt, lastMessageAt, lastUsedAt }) => ({
    createdAt,
    lastMessageAt: lastMessageAt ?? lastUsedAt,
  }));
  // Without sessions this stays null, for which computeAvgMessagesPerWeek returns 0 instead of
  // dividing by an age.
  const firstSessionAt = sessions.reduce<number | null>(
    (first, { createdAt }) => Math.min(first ?? createdAt, createdAt),
    null,
  );
  const sessionsByDay = countSessionsByDay(stamps);
  const { userMessages, assistantMessages, toolCallsByApp } = await scanSessionEntries(sessions);
  return {
    stamps,
    firstSessionAt,
    totalSessions: stamps.length,
    userMessages,
    assistantMessages,
    longestStreakDays: computeLongestStreakDays(sessionsByDay.keys()),
    busiestDay: findBusiestDay(sessionsByDay),
    avgMessagesPerWeek: computeAvgMessagesPerWeek(userMessages, firstSessionAt, Date.now()),
    topApps: rankApps(toolCallsByApp),
  };
}
