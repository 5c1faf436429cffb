import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { withDeadline } from '@ostral/core/async/with-deadline';
import type { SessionContext } from '../../session-context';
import type { SessionInstance } from '../../session-instance';
import type { SessionTurnRequest } from '../turn-request';
import type { Note } from './note';

const PATIENCE_MS = 2000;

/** The user may have renamed or moved the task since. No message waits for a backend that is silent. */
export async function describeCurrentTask(
  { services, log }: SessionContext,
  session: SessionInstance,
  { options: { modelContextBlocks = [] } }: SessionTurnRequest,
): Promise<Note | undefined> {
  const { workspace, todoTaskId } = session;
  if (!todoTaskId || !services.describeTask) return undefined;
  const description = services.describeTask(workspace.id, todoTaskId).catch((error: unknown) => {
    log.warn(`Failed to describe task ${todoTaskId}:`, error);
    return undefined;
  });
  const task = await withDeadline(description, PATIENCE_MS);
  if (!task) return undefined;
  const { text, notes } = task;
  // The start of the work, and of a follow-up, brings them along.
  const isKnown =
    notes === (session.knownTaskNotes ?? '') || modelContextBlocks.some(({ kind }) => kind === 'task_start');
  const news = isKnown ? '' : ` The same holds for its notes:\n${notes || 'none'}`;
  return {
    contextBlocks: [createOstralContextBlock('current_task', text + news)],
    onTold() {
      session.knownTaskNotes = notes;
    },
  };
}
