/*
 * Stores follow-ups, which are instructions to be carried out on a task at a set time, in
 * task_follow_ups. A row starts as pending ('scheduled'), can be edited only while it stays so,
 * and leaves that state through endFollowUp as canceled, dispatched or failed; the row itself is
 * kept. Writes check the present state first and throw before anything is changed. They then read
 * the row back, so callers get what is stored rather than what they sent.
 */
import { randomUUID } from 'node:crypto';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import {
  type DueScheduledDispatch,
  MAX_PENDING_SCHEDULED_DISPATCHES_PER_TASK,
  type NewScheduledDispatch,
  PENDING_LIMIT_REACHED_CODE,
  type ScheduledDispatchPatch,
  type ScheduledTaskDispatch,
} from '@ostral/core/tasks/scheduled-dispatch';
import { isFinishedTask } from '@ostral/core/tasks/task';
import { ApiError, notFound } from '../http/api-error';
import { toStoredTime } from '../http/list-query';
import type { Database } from '../storage/database';
import { requireTask } from './task-store';

const SELECT = `SELECT id, task_id AS taskId, instruction, agent_message AS agentMessage, run_at AS runAt, status,
  failure_message AS failureMessage FROM task_follow_ups`;

/** What is pending comes first, by its time, and then what has ended, the newest first. */
export function listScheduledDispatches(
  db: Database,
  workspaceId: string,
  { status, limit, offset }: { status?: string; limit: number; offset: number },
): ScheduledTaskDispatch[] {
  // The first sort key is 0 for pending rows and 1 for ended ones. The second is NULL for all
  // ended rows, which leaves their order to run_at DESC. Pending 09:00 and 10:00 with ended 07:00
  // and 08:00 thus come out as 09:00, 10:00, 08:00, 07:00.
  return db.all(
    `${SELECT} WHERE task_id IN (SELECT id FROM tasks WHERE workspace_id = ?1) AND (?2 IS NULL OR status = ?2)
     ORDER BY status != 'scheduled', iif(status = 'scheduled', run_at, NULL), run_at DESC, rowid
     LIMIT ?3 OFFSET ?4`,
    workspaceId,
    status ?? null,
    limit,
    offset,
  );
}

/** That of a suggestion waits until the user has accepted the task. */
export function listDueFollowUps(db: Database, now: string, limit: number): DueScheduledDispatch[] {
  // Times are compared as text, so `now` must have the same form as the stored run_at.
  const sql = `${SELECT} WHERE status = 'scheduled' AND run_at <= ?
    AND (SELECT status FROM tasks WHERE id = task_id) != 'suggested' ORDER BY run_at, rowid LIMIT ?`;
  // Runs one more query per due row, so a limit of 20 costs at most 21.
  return db
    .all<ScheduledTaskDispatch>(sql, now, limit)
    .map((dispatch) => ({ dispatch, task: requireTask(db, dispatch.taskId) }));
}

function requireFollowUp(db: Database, id: string): ScheduledTaskDispatch {
  const followUp = db.get<ScheduledTaskDispatch>(`${SELECT} WHERE id = ?`, id);
  if (!followUp) throw notFound('The follow-up');
  return followUp;
}

export function requirePendingFollowUp(db: Database, id: string): ScheduledTaskDispatch {
  const followUp = requireFollowUp(db, id);
  if (followUp.status === 'scheduled') return followUp;
  throw new ApiError(
    409,
    'scheduled-task-dispatches/not-pending',
    `The follow-up is no longer pending (${followUp.status}).`,
  );
}

export function createFollowUp(db: Database, input: NewScheduledDispatch): ScheduledTaskDispatch {
  const task = requireTask(db, input.taskId);
  if (isFinishedTask(task))
    throw new ApiError(
      409,
      'tasks/finished',
      'The task is finished. Restore it before scheduling a follow-up.',
    );
  // These calls are synchronous, so no other request in this process can insert between the count
  // and the INSERT below.
  const pending = db.all(`${SELECT} WHERE task_id = ? AND status = 'scheduled'`, task.id);
  if (pending.length >= MAX_PENDING_SCHEDULED_DISPATCHES_PER_TASK) {
    throw new ApiError(
      409,
      PENDING_LIMIT_REACHED_CODE,
      `A task can have at most ${MAX_PENDING_SCHEDULED_DISPATCHES_PER_TASK} pending follow-ups. Update or cancel one of them.`,
    );
  }
  const id = randomUUID();
  // The status is left to the column's default, 'scheduled'.
  db.run(
    'INSERT INTO task_follow_ups (id, task_id, instruction, agent_message, run_at) VALUES (?, ?, ?, ?, ?)',
    id,
    task.id,
    input.instruction,
    input.agentMessage ?? null,
    toStoredTime(input.runAt),
  );
  return requireFollowUp(db, id);
}

export function updateFollowUp(
  db: Database,
  id: string,
  patch: ScheduledDispatchPatch,
): ScheduledTaskDispatch {
  // Patched fields override the stored ones. An untouched runAt goes through toStoredTime once
  // more, which must therefore leave a stored time as it is.
  const { instruction, agentMessage, runAt } = {
    ...requirePendingFollowUp(db, id),
    ...withoutUndefined(patch),
  };
  db.run(
    'UPDATE task_follow_ups SET instruction = ?, agent_message = ?, run_at = ? WHERE id = ?',
    instruction,
    agentMessage,
    toStoredTime(runAt),
    id,
  );
  return requireFollowUp(db, id);
}

/**
 * A follow-up ends once, but one that has failed can still be canceled, by which the user lets it be. Saying the same again
 * succeeds, since the first answer may have been lost.
 */
export function endFollowUp(
  db: Database,
  id: string,
  status: 'canceled' | 'dispatched' | 'failed',
  failureMessage: string | null = null,
): ScheduledTaskDispatch {
  const { status: current } = requireFollowUp(db, id);
  if (current !== status) {
    // So failed to canceled passes, while canceled to dispatched answers 409.
    if (current !== 'failed' || status !== 'canceled') requirePendingFollowUp(db, id);
    // Canceling a failed follow-up without a message also clears its old failure message.
    db.run(
      'UPDATE task_follow_ups SET status = ?, failure_message = ? WHERE id = ?',
      status,
      failureMessage,
      id,
    );
  }
  return requireFollowUp(db, id);
}
