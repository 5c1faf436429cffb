/*
 * Reads and writes tasks together with their label links. All changes run through updateTask,
 * which merges the patch into the current task, checks a new project, and rewrites the row and its
 * links in one transaction. createTask uses it too: it inserts a bare row and lets updateTask fill
 * in the rest, so both follow the same rules.
 */
import { randomUUID } from 'node:crypto';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import type { TodoTask } from '@ostral/core/tasks/task';
import type { NewTask, TaskFilters, TaskPatch, TaskRuntimePatch } from '@ostral/core/tasks/task-input';
import { ApiError, notFound } from '../http/api-error';
import { toStoredTime } from '../http/list-query';
import type { Database } from '../storage/database';
import { nextVersion } from '../storage/next-version';
import { requireWorkspace } from '../workspaces/workspace-store';
import { findDefaultProjectId, requireProject } from './project-store';

/**
 * As SQLite returns it: the label ids as the text of a JSON array, goalReady as 0 or 1.
 */
type TaskRow = Omit<TodoTask, 'labelIds' | 'goalReady'> & { labelIds: string; goalReady: number };

/** Unless it was created with a word on that, a task is ready to be worked towards once it says more than its title. */
const SELECT = `SELECT id, workspace_id AS workspaceId, origin, source_id AS sourceId, project_id AS projectId,
  (SELECT json_group_array(label_id ORDER BY rowid) FROM task_label_links WHERE task_id = tasks.id) AS labelIds,
  title, description, rationale, status, session_id AS sessionId, scheduled_at AS scheduledAt,
  scheduled_at_source AS scheduledAtSource, coalesce(goal_ready, description IS NOT NULL) AS goalReady,
  created_at AS createdAt, updated_at AS updatedAt FROM tasks`;

/** Open tasks come first, so that a short listing is not filled by finished ones. Then the newest. */
const LIST = `${SELECT} WHERE workspace_id = ?1
  AND (?2 IS NULL OR status = ?2)
  AND (?3 IS NULL OR project_id = ?3)
  AND (?4 IS NULL OR EXISTS (SELECT 1 FROM task_label_links WHERE task_id = tasks.id AND label_id = ?4))
  AND (?5 IS NULL OR source_id = ?5)
  AND (?6 IS NULL OR scheduled_at >= ?6)
  AND (?7 IS NULL OR scheduled_at < ?7)
  ORDER BY status IN ('done', 'canceled'), rowid DESC LIMIT ?8 OFFSET ?9`;

/**
 * A missing or empty time becomes null, which means "no bound" in a listing and "not planned" in a
 * task.
 */
const storedTimeOrNull = (time: string | null | undefined) => (time ? toStoredTime(time) : null);

function toTask(row: TaskRow): TodoTask {
  return { ...row, labelIds: JSON.parse(row.labelIds), goalReady: row.goalReady === 1 };
}

export function listTasks(
  db: Database,
  query: TaskFilters & { workspaceId: string; limit: number; offset: number },
): TodoTask[] {
  // The values fill ?1 to ?9 by position, so their order must match LIST. The lower time bound is
  // inclusive and the upper exclusive, so adjoining ranges share no task. Tasks without a planned
  // time drop out as soon as either bound is given.
  return db
    .all<TaskRow>(
      LIST,
      requireWorkspace(db, query.workspaceId).id,
      query.status ?? null,
      query.projectId ?? null,
      query.labelId ?? null,
      query.sourceId ?? null,
      storedTimeOrNull(query.scheduledAtFrom),
      storedTimeOrNull(query.scheduledAtBefore),
      query.limit,
      query.offset,
    )
    .map(toTask);
}

/**
 * Looks in all workspaces; callers that need a certain one must compare workspaceId themselves.
 */
export function requireTask(db: Database, id: string): TodoTask {
  const row = db.get<TaskRow>(`${SELECT} WHERE id = ?`, id);
  if (!row) throw notFound('The task');
  return toTask(row);
}

function requireAssignableProject(db: Database, workspaceId: string, projectId: string): void {
  const { archived, name } = requireProject(db, workspaceId, projectId);
  if (archived) throw new ApiError(409, 'projects/archived', `"${name}" is archived. Restore it first.`);
}

/**
 * Must run inside a transaction, since an unknown label throws after the old links are gone. The
 * Set drops repeats, which the primary key would reject, and keeps the order: b, a, b is stored as
 * b, a. For an unknown label the SELECT yields no row, so nothing is inserted and run reports 0.
 */
function replaceLabels(db: Database, taskId: string, labelIds: readonly string[]): void {
  db.run('DELETE FROM task_label_links WHERE task_id = ?', taskId);
  for (const labelId of new Set(labelIds)) {
    const sql = 'INSERT INTO task_label_links (task_id, label_id) SELECT ?, id FROM task_labels WHERE id = ?';
    if (!db.run(sql, taskId, labelId)) throw notFound(`The label "${labelId}"`);
  }
}

/** Any status may follow any other: an undo has to put back whatever was there. */
export function updateTask(db: Database, id: string, patch: TaskPatch | TaskRuntimePatch): TodoTask {
  const current = requireTask(db, id);
  const task = { ...current, ...withoutUndefined(patch) };
  // Checked only when the project changes, so a task whose project was archived later can still be
  // edited.
  if (task.projectId && task.projectId !== current.projectId)
    requireAssignableProject(db, task.workspaceId, task.projectId);
  return db.transaction(() => {
    // Runs on every update. If the patch names no labels, the current ones are written back.
    replaceLabels(db, id, task.labelIds ?? []);
    // The source of the planned time goes when the time does, and falls back to 'user' if a time
    // comes without one.
    db.run(
      `UPDATE tasks SET title = ?, description = ?, rationale = ?, status = ?, project_id = ?, session_id = ?,
         scheduled_at = ?, scheduled_at_source = ?, updated_at = ? WHERE id = ?`,
      task.title,
      task.description,
      task.rationale,
      task.status,
      task.projectId,
      task.sessionId,
      storedTimeOrNull(task.scheduledAt),
      task.scheduledAt ? (task.scheduledAtSource ?? 'user') : null,
      nextVersion(current.updatedAt),
      id,
    );
    return requireTask(db, id);
  });
}

type TaskToCreate = NewTask & { heartbeatSessionId?: string; goalReady?: boolean };

/** What a heartbeat session creates is only a suggestion until the user accepts it. */
export function createTask(
  db: Database,
  { workspaceId, sourceId, heartbeatSessionId, goalReady, ...fields }: TaskToCreate,
): TodoTask {
  const id = randomUUID();
  const now = new Date().toISOString();
  const workspace = requireWorkspace(db, workspaceId);
  // The default project steps in only when projectId is undefined; an explicit null leaves the
  // task without a project.
  const { projectId = findDefaultProjectId(db, workspace.id) } = fields;
  // updateTask opens a transaction of its own within this one. If it throws, for an archived
  // project or an unknown label, the bare row goes as well.
  return db.transaction(() => {
    // An unset goalReady is stored as NULL, which leaves the answer to the coalesce in SELECT.
    db.run(
      `INSERT INTO tasks (id, workspace_id, origin, status, heartbeat_session_id, source_id, goal_ready, title,
         created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      id,
      workspace.id,
      heartbeatSessionId ? 'heartbeat' : 'user',
      heartbeatSessionId ? 'suggested' : 'todo',
      heartbeatSessionId ?? null,
      sourceId ?? null,
      goalReady === undefined ? null : Number(goalReady),
      fields.title,
      now,
      now,
    );
    return updateTask(db, id, { ...fields, projectId });
  });
}
