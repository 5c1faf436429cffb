/*
 * Records the app's sessions and links user messages to trace ids. Both routes validate the body,
 * look up the workspace, write one row and answer with the id they were sent. Repeating a call is
 * harmless, since each table's primary key turns it into an update or a replacement.
 */
import { z } from 'zod';
import type { Family } from '../family';
import { answerData, readJson } from '../http/json';
import { requireWorkspace } from '../workspaces/workspace-store';

/**
 * Shared by both bodies, so the two routes address a session in the same way.
 */
const sessionAddress = z.object({ workspaceId: z.string(), sessionId: z.string().min(1) });
const sessionBody = sessionAddress.extend({
  kind: z.enum(['user', 'heartbeat']),
  label: z.string().optional(),
});
const traceBody = sessionAddress.extend({
  userMessageUuid: z.string().min(1),
  otelTraceId: z.string().min(1),
});

/** Which sessions the app has, and under which trace each message's model calls were made. */
export const sessionRegistryFamily: Family = {
  name: 'session-registry',
  migrations: [
    `CREATE TABLE desktop_sessions (
       workspace_id TEXT NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
       session_id TEXT NOT NULL,
       kind TEXT NOT NULL,
       label TEXT,
       PRIMARY KEY (workspace_id, session_id)
     );
     CREATE TABLE user_message_traces (
       user_message_uuid TEXT PRIMARY KEY,
       workspace_id TEXT NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
       session_id TEXT NOT NULL,
       trace_id TEXT NOT NULL
     );`,
  ],
  routes(app, { db }) {
    app.post('/api/v1/desktop-session-registry', async (c) => {
      const { workspaceId, sessionId, kind, label } = await readJson(c, sessionBody);
      // The key is workspace plus session, so a repeated call updates the row. IS NOT also
      // compares nulls, which lets the WHERE skip the write when nothing changed. A call without a
      // label stores null and so clears an earlier label.
      db.run(
        `INSERT INTO desktop_sessions (workspace_id, session_id, kind, label) VALUES (?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET kind = excluded.kind, label = excluded.label
         WHERE kind IS NOT excluded.kind OR label IS NOT excluded.label`,
        requireWorkspace(db, workspaceId).id,
        sessionId,
        kind,
        label ?? null,
      );
      return answerData(c, { sessionId });
    });

    app.post('/api/v1/model-call-user-message-traces', async (c) => {
      const { userMessageUuid, workspaceId, sessionId, otelTraceId } = await readJson(c, traceBody);
      // A message has one row: sending its uuid again replaces the earlier trace, session and
      // workspace.
      db.run(
        'INSERT OR REPLACE INTO user_message_traces (user_message_uuid, workspace_id, session_id, trace_id) VALUES (?, ?, ?, ?)',
        userMessageUuid,
        requireWorkspace(db, workspaceId).id,
        sessionId,
        otelTraceId,
      );
      return answerData(c, { userMessageUuid });
    });
  },
};
