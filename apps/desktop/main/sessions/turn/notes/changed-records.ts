/*
 * Reads the present state of the records that the chat knows, has it compared with what the agent
 * last saw, and puts the differences into one context block. Automations and tasks are read side
 * by side, each with its own deadline, so that one which is slow or fails costs only its own news.
 */
import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { knownRecordsOf } from '../../../session-runtime/tools/known-records-of';
import type { SessionContext } from '../../session-context';
import type { SessionInstance } from '../../session-instance';
import type { Note } from './note';

const PATIENCE_MS = 2000;
const MAX_TOLD = 10;

/** Without it, the agent would go on with what it made or was shown, such as a task whose day the user has moved. */
export async function describeChangedRecords(
  { services, log }: SessionContext,
  session: SessionInstance,
): Promise<Note> {
  const known = knownRecordsOf(session);
  const read = async (service: typeof services.tasksService | typeof services.automationService) =>
    service?.readKnown?.(session.workspace.id, known);
  const reading = [read(services.automationService), read(services.tasksService)].map((records) =>
    withDeadline(records, PATIENCE_MS).catch((error: unknown) =>
      log.warn(`Failed to look for changed records of session ${session.id}:`, error),
    ),
  );
  const news = known.findNews((await Promise.all(reading)).flatMap((records) => records ?? []));
  const told = news.slice(0, MAX_TOLD);
  const lines = told.map(({ text }) => `- ${text}`);
  if (told.length < news.length)
    lines.push(`- and ${news.length - told.length} more, which your tools can list`);
  const text = `The user, or another agent, has changed these since you last saw them. This is what is new:\n${lines.join('\n')}`;
  return {
    contextBlocks: news.length > 0 ? [createOstralContextBlock('changed_records', text)] : [],
    onTold() {
      // Only what was named counts as seen. Of 13 changes, 10 are told and the last line speaks of
      // 3 more, which stay news for the next message.
      for (const { record } of told) known.show(record.id, record);
    },
  };
}
