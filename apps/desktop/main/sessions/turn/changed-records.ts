import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { listOf, recordsOf, textOf } from '@ostral/core/json/loose-values';
import { parseJsonObject } from '@ostral/core/json/parse-json-object';
import { quoteName, withoutSpecialTags } from '@ostral/core/text/quoted-text';
import { truncate } from '@ostral/core/text/truncate';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { toolResultText } from '@ostral/core/transcript/tool-result-text';
import { isSame } from '@ostral/shared/session-tools/known-records';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

/** No message waits longer for a backend that is silent. */
const PATIENCE_MS = 2000;
const MAX_LOOKED_UP = 10;
/** Of a longer text, the agent looks up the rest. */
const MAX_TEXT = 300;

interface SeenRecord {
  kind: 'automation' | 'task';
  fields: Record<string, unknown>;
}

/**
 * By id: the automations and tasks that the agent has made or changed, in a chat or in the one that it was
 * forked from, as its tools last showed them.
 */
function listSeen({ entries }: SessionInstance): Map<string, SeenRecord> {
  const seen = new Map<string, SeenRecord>();
  for (const block of entries.flatMap(blocksOf)) {
    const text = block.type === 'tool_result' ? toolResultText(block) : '';
    if (!/^\{"type":"(automation|task)/.test(text)) continue;
    const { type, id, automation, automations, item, items } = parseJsonObject(text) ?? {};
    if (type === 'automation_deleted') seen.delete(textOf(id));
    const listed = recordsOf(automations).map((entry) => entry.automation);
    for (const fields of recordsOf([automation, item, ...listed, ...listOf(items)])) {
      const known = seen.get(textOf(fields.id));
      if (known) known.fields = { ...known.fields, ...fields };
      else if (type === 'automation' || type === 'task') seen.set(textOf(fields.id), { kind: type, fields });
    }
  }
  return seen;
}

/** Without it, the agent would name the old day of a task, or promise the next run of an automation that is paused. */
export async function describeChangedRecords(
  { services, log }: SessionContext,
  session: SessionInstance,
): Promise<OstralContextBlock[]> {
  async function describe(id: string, { kind, fields: seen }: SeenRecord): Promise<string> {
    const current = await (kind === 'task'
      ? services.viewTask?.(id)
      : services.viewAutomation?.(session.workspace.id, id));
    const name = `The ${kind} ${quoteName(textOf(seen.name ?? seen.title))} (${id})`;
    if (current === null) return `${name} is deleted.`;
    const changes = Object.entries(current ?? {}).filter(([field, value]) => !isSame(seen[field], value));
    const text = JSON.stringify(Object.fromEntries(changes), (_field, value) =>
      typeof value === 'string' ? truncate(value, MAX_TEXT) : value,
    );
    return changes.length > 0 ? `${name} now has ${withoutSpecialTags(text)}.` : '';
  }
  const latest = [...listSeen(session)].filter(([id]) => id !== session.todoTaskId).slice(-MAX_LOOKED_UP);
  const descriptions = latest.map(([id, record]) =>
    withDeadline(describe(id, record), PATIENCE_MS).catch((error: unknown) => {
      log.warn(`Failed to look up the ${record.kind} ${id}:`, error);
      return '';
    }),
  );
  const changes = (await Promise.all(descriptions)).filter(Boolean);
  if (changes.length === 0) return [];
  const text = `These are no longer as you last saw them, and the user may have changed them:\n${changes.join('\n')}`;
  return [createOstralContextBlock('changed_records', text)];
}
