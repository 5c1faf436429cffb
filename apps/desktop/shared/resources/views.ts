/*
 * Reads and writes the session list's views for the one workspace that the call names.
 */
import type { SessionListView } from '@ostral/core/sessions/session-list-view';

export interface ViewsResource {
  list: { params: { workspaceId: string }; result: SessionListView[] };
  /** Replaces the whole list. */
  update: { params: { workspaceId: string; views: SessionListView[] }; result: null };
}
