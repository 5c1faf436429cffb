/*
 * Reads and writes the projects of a workspace. Names are unique within it regardless of case,
 * which rests on folded_name: every write stores it beside the name, and every name lookup folds
 * its input the same way. Creating and updating both pass requireFreeName first, then return the
 * object they wrote without reading it back.
 */
import { randomUUID } from 'node:crypto';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import {
  DEFAULT_PROJECT,
  type NewProject,
  type ProjectPatch,
  type TaskProject,
} from '@ostral/core/tasks/project';
import { ApiError, notFound } from '../http/api-error';
import type { Database } from '../storage/database';

/**
 * SQLite has no boolean type, so archived arrives as 0 or 1.
 */
type ProjectRow = Omit<TaskProject, 'archived'> & { archived: number };

/**
 * Ends in an open WHERE: callers append their conditions with AND and must pass the workspace id
 * first. The count takes in tasks of any status.
 */
const SELECT = `SELECT id, workspace_id AS workspaceId, name, icon, archived,
  (SELECT COUNT(*) FROM tasks WHERE project_id = projects.id) AS taskCount
  FROM projects WHERE workspace_id = ?`;

const toProject = (row: ProjectRow): TaskProject => ({ ...row, archived: row.archived === 1 });

/** SQLite's own NOCASE knows only ASCII. */
const foldName = (name: string) => name.normalize().toLowerCase();

export function listProjects(
  db: Database,
  workspaceId: string,
  { archived, limit, offset }: { archived: boolean; limit: number; offset: number },
): TaskProject[] {
  const sql = `${SELECT} AND archived = ? ORDER BY rowid LIMIT ? OFFSET ?`;
  return db.all<ProjectRow>(sql, workspaceId, Number(archived), limit, offset).map(toProject);
}

export function requireProject(db: Database, workspaceId: string, id: string): TaskProject {
  const row = db.get<ProjectRow>(`${SELECT} AND id = ?`, workspaceId, id);
  if (!row) throw notFound('The project');
  return toProject(row);
}

/** Nothing when the user has renamed or archived it. */
export function findDefaultProjectId(db: Database, workspaceId: string): string | undefined {
  const sql = `${SELECT} AND folded_name = ? AND archived = 0`;
  return db.get<ProjectRow>(sql, workspaceId, foldName(DEFAULT_PROJECT.name))?.id;
}

/**
 * The project's own id is left out, so changing "Home" to "HOME" is no clash. Archived projects do
 * count, since the table's UNIQUE constraint covers them too and would otherwise fail the write
 * with a bare database error.
 */
function requireFreeName(db: Database, { workspaceId, id, name }: Omit<TaskProject, 'taskCount'>): void {
  const sql = `${SELECT} AND folded_name = ? AND id != ?`;
  const holder = db.get<ProjectRow>(sql, workspaceId, foldName(name), id);
  if (!holder) return;
  throw new ApiError(
    409,
    'projects/name-taken',
    holder.archived
      ? `An archived project is named "${holder.name}". Restore it, or choose another name.`
      : `A project named "${holder.name}" already exists. Choose another name.`,
  );
}

export function createProject(
  db: Database,
  workspaceId: string,
  { name, icon = null }: NewProject,
): TaskProject {
  const project = { id: randomUUID(), workspaceId, name, icon, archived: false, taskCount: 0 };
  requireFreeName(db, project);
  db.run(
    'INSERT INTO projects (id, workspace_id, name, folded_name, icon) VALUES (?, ?, ?, ?, ?)',
    project.id,
    workspaceId,
    name,
    foldName(name),
    icon,
  );
  return project;
}

export function updateProject(db: Database, current: TaskProject, patch: ProjectPatch): TaskProject {
  // The full row is written, with unpatched fields taken from `current`, so that should have been
  // read just before.
  const project = { ...current, ...withoutUndefined(patch) };
  requireFreeName(db, project);
  db.run(
    'UPDATE projects SET name = ?, folded_name = ?, icon = ?, archived = ? WHERE id = ?',
    project.name,
    foldName(project.name),
    project.icon,
    Number(project.archived),
    project.id,
  );
  return project;
}
