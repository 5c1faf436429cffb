import { toolCallsOf } from '@ostral/core/transcript/entry-blocks';
import { isCompactBoundaryEntry } from '@ostral/core/transcript/entry-predicates';
import { toolResultText } from '@ostral/core/transcript/tool-result-text';
import { isTopLevelMessage } from '@ostral/core/transcript/turns';
import { KnownRecords } from '@ostral/shared/session-tools/known-records';
import type { ToolPlanSession } from './product-tool-plan';

/** They answer with records that the user can change on other pages. */
const SERVERS = /^mcp__(?:automations|tasks)__/;

const known = new WeakMap<ToolPlanSession, KnownRecords>();

/** What a chat's agent has seen, also in an earlier run of the application or in the chat that this was forked from. */
export function knownRecordsOf(session: ToolPlanSession): KnownRecords {
  const records = known.get(session) ?? new KnownRecords();
  if (known.has(session)) return records;
  known.set(session, records);
  const callsOf = toolCallsOf(session.entries);
  for (const entry of session.entries) {
    if (isCompactBoundaryEntry(entry)) records.summarise();
    if (!isTopLevelMessage(entry)) continue;
    for (const { toolUse, result } of callsOf(entry))
      if (SERVERS.test(toolUse.name) && !result?.is_error) records.recall(toolResultText(result));
  }
  return records;
}
