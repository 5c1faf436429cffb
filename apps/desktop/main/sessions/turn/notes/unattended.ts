import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import type { SessionInstance } from '../../session-instance';
import type { SessionTurnRequest } from '../turn-request';
import type { Note } from './note';

/** A task's agent has its own way to ask: a request that stays in the task list until the user sees it. */
export function describeUnattended(
  { todoTaskId }: SessionInstance,
  { isUnattended }: SessionTurnRequest,
): Note | undefined {
  if (!isUnattended) return undefined;
  const ending = todoTaskId
    ? 'ask for it with `mcp__tasks__request_current_task_input_from_user`, which waits for no answer and stays in their task list.'
    : 'end with what is waiting for them.';
  const text = `Nobody is watching this run, and nobody can answer a question while it lasts: the tools that wait for the user are not offered. Make the safe choice yourself, leave undone what only the user can do or decide, and ${ending}`;
  return { contextBlocks: [createOstralContextBlock('unattended', text)] };
}
