import type { Workspace } from '@ostral/core/config/stored-config';
import type { WindowContext } from '../window-context';

export interface WorkspaceSettings {
  name?: string;
  icon?: string;
  workingDirectory?: string;
  localMcpEnabled: boolean;
}

/** How many chats of a workspace want the user. Each is counted once. */
export interface WorkspaceNews {
  workspaceId: string;
  /** With a question, a sign-in or a draft. */
  waiting: number;
  unread: number;
}

export interface WorkspaceNewsResource {
  /** Of every workspace that has any. */
  list: { params: void; result: WorkspaceNews[] };
}

export interface WorkspacesResource {
  list: { params: void; result: Workspace[] };
  get: { params: { workspaceId: string }; result: WorkspaceSettings };
  update: { params: { workspaceId: string; key: keyof WorkspaceSettings; value?: unknown }; result: null };
  create: { params: { name: string }; result: { workspace: Workspace; windowContext: WindowContext | null } };
  delete: { params: { workspaceId: string }; result: { success: true; windowContext: WindowContext | null } };
}
