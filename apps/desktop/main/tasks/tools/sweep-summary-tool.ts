/*
 * Stores the briefing of one heartbeat sweep and tells the app that it has changed. The workspace
 * and heartbeat session ids come from the context, so the agent supplies only the text, the counts
 * and the names of the apps. The handler writes first, then broadcasts, then answers with what was
 * stored.
 */
import { type SdkTool, tool } from '@ostral/claude-agent-sdk/tools';
import { pick } from '@ostral/core/records/pick';
import { jsonResult } from '@ostral/shared/session-tools/tool-result';
import { z } from 'zod';
import type { HeartbeatContext, TaskToolDeps } from './tool-deps';

const DESCRIPTION = `Write the chief-of-staff briefing that the user sees above their Todo list. Call this before every sweep ends.

The list itself shows what changed, so work one level up: what is happening in the user's world, what shifted, and what matters.`;

const SUMMARY_FORMAT = `The briefing, in markdown. Put material observations under exactly these headings, in this order: "## What's hot", "## Watching", "## Heads-up". Use terse one-line "-" bullets, and leave an empty section out. When nothing material changed, write one quiet sentence without headings. Never list counts or scanned apps here: they have their own fields.`;

/**
 * An omitted count is allowed, and a negative or fractional one is refused.
 */
const count = (what: string) => z.int().min(0).optional().describe(`${what} in this sweep.`);

export function createSweepSummaryTool(
  { workspaceId, heartbeatSessionId }: HeartbeatContext,
  { sweepSummaries, broadcastInvalidation }: TaskToolDeps,
): SdkTool {
  return tool(
    'update_sweep_summary',
    DESCRIPTION,
    {
      summary: z.string().min(1).max(1000).describe(SUMMARY_FORMAT),
      created_count: count('Todos created'),
      updated_count: count('Todos updated'),
      completed_count: count('Todos marked done'),
      dismissed_count: count('Suggestions dismissed'),
      scanned_apps: z
        .array(z.string().min(1).max(80))
        .max(20)
        .optional()
        .describe('The names of the apps or sources checked in this sweep.'),
    },
    async (args) => {
      // The tool's snake_case counts are regrouped under the store's names here, so a new count
      // needs a field in the schema and a line in this object.
      const stored = sweepSummaries.update({
        workspaceId,
        heartbeatSessionId,
        summary: args.summary,
        counts: {
          created: args.created_count,
          updated: args.updated_count,
          completed: args.completed_count,
          dismissed: args.dismissed_count,
        },
        scannedApps: args.scanned_apps,
      });
      // Sent after the write, because a listener that reads again at once would otherwise still
      // find the old briefing.
      broadcastInvalidation('taskSweepSummary');
      // Built from the stored record, not from the arguments, so the agent sees what was kept.
      // Only the three picked fields go back.
      return jsonResult({
        type: 'task_sweep_summary',
        item: pick(stored, ['summary', 'counts', 'scannedApps']),
      });
    },
  );
}
