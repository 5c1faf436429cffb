/*
 * Declares the tables behind tasks, projects, labels, review items and follow-ups, and adds their
 * routes. The second migration alters a table made by the first, so their order matters; its
 * column stays NULL in existing rows, which the task query allows for. Deleting a workspace takes
 * its projects, tasks and review items along, and deleting a task its links and follow-ups, while
 * deleting a project only detaches its tasks. The index tasks_in_list_order is descending so that,
 * read backwards, it yields open tasks first and the newest first, as the task list asks.
 */
import type { Family } from '../family';
import { followUpRoutes } from './follow-up-routes';
import { labelRoutes } from './label-routes';
import { projectRoutes } from './project-routes';
import { reviewItemRoutes } from './review-item-routes';
import { taskRoutes } from './task-routes';

/** Times are stored as ISO 8601 in UTC, so that they compare as text. */
export const tasksFamily: Family = {
  name: 'tasks',
  migrations: [
    `CREATE TABLE projects (
       id TEXT PRIMARY KEY,
       workspace_id TEXT NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
       name TEXT NOT NULL,
       folded_name TEXT NOT NULL,
       icon TEXT,
       archived INTEGER NOT NULL DEFAULT 0,
       UNIQUE (workspace_id, folded_name)
     );
     CREATE TABLE task_labels (id TEXT PRIMARY KEY, name TEXT NOT NULL, icon TEXT);
     CREATE TABLE tasks (
       id TEXT PRIMARY KEY,
       workspace_id TEXT NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
       origin TEXT NOT NULL,
       heartbeat_session_id TEXT,
       source_id TEXT,
       project_id TEXT REFERENCES projects(id) ON DELETE SET NULL,
       title TEXT NOT NULL,
       description TEXT,
       rationale TEXT,
       status TEXT NOT NULL,
       session_id TEXT,
       scheduled_at TEXT,
       scheduled_at_source TEXT,
       created_at TEXT NOT NULL,
       updated_at TEXT NOT NULL
     );
     CREATE INDEX tasks_in_list_order ON tasks (workspace_id, status IN ('done', 'canceled') DESC);
     CREATE INDEX tasks_by_project ON tasks (project_id);
     CREATE TABLE task_label_links (
       task_id TEXT NOT NULL REFERENCES tasks(id) ON DELETE CASCADE,
       label_id TEXT NOT NULL REFERENCES task_labels(id) ON DELETE CASCADE,
       PRIMARY KEY (task_id, label_id)
     );
     CREATE TABLE review_items (
       id TEXT PRIMARY KEY,
       workspace_id TEXT NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
       source_id TEXT,
       title TEXT NOT NULL,
       body TEXT NOT NULL,
       slack_details TEXT,
       status TEXT NOT NULL DEFAULT 'unread',
       created_at TEXT NOT NULL
     );
     CREATE TABLE task_follow_ups (
       id TEXT PRIMARY KEY,
       task_id TEXT NOT NULL REFERENCES tasks(id) ON DELETE CASCADE,
       instruction TEXT NOT NULL,
       agent_message TEXT,
       run_at TEXT NOT NULL,
       status TEXT NOT NULL DEFAULT 'scheduled',
       failure_message TEXT
     );
     CREATE INDEX task_follow_ups_by_task ON task_follow_ups (task_id, status);`,
    'ALTER TABLE tasks ADD COLUMN goal_ready INTEGER;',
  ],
  routes(app, { db }) {
    // Each function registers its handlers on the same app and shares the one database, so the
    // stores see each other's writes.
    for (const addRoutes of [taskRoutes, projectRoutes, labelRoutes, reviewItemRoutes, followUpRoutes])
      addRoutes(app, db);
  },
};
