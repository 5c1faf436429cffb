import { randomUUID } from 'node:crypto';
import type { BackendContext } from '../family';
import { notFound } from '../http/api-error';
import type { Database } from '../storage/database';

export interface BackendWorkspace {
  id: string;
  name: string;
  orgId: string;
}

const SELECT = 'SELECT id, name, org_id AS orgId FROM workspaces';

export function listWorkspaces(db: Database): BackendWorkspace[] {
  return db.all(`${SELECT} ORDER BY rowid`);
}

/** Takes the bare UUID or the typed id ("ws_" and the UUID). An unknown one is answered 404. */
export function requireWorkspace(db: Database, id: string): BackendWorkspace {
  const workspace = db.get<BackendWorkspace>(`${SELECT} WHERE id IN (?, ?)`, id, id.replace(/^ws_/, ''));
  if (!workspace) throw notFound('The workspace');
  return workspace;
}

export function createWorkspace(
  db: Database,
  orgId: string,
  name: string,
  id: string = randomUUID(),
): BackendWorkspace {
  db.run('INSERT OR IGNORE INTO workspaces (id, name, org_id) VALUES (?, ?, ?)', id, name, orgId);
  return { id, name, orgId };
}

/**
 * The app drops the workspaces that its backend does not list. So a database that was lost, or restored from an older
 * copy, would hide chats.
 */
export function adoptAppWorkspaces({ db, accounts, appWorkspaces }: BackendContext): void {
  const owner = accounts.find();
  if (owner) for (const { id, name } of appWorkspaces()) createWorkspace(db, owner.orgId, name, id);
}
