import type { LocalMcpApplyResult, McpPatchOperation } from '@ostral/core/local-mcp/change-review';
import type { LocalMcpScope } from '@ostral/core/local-mcp/inspection';
import { findMcpServer, type McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import type { LocalMcpScopedPathParams } from '@ostral/core/local-mcp/server-records';
import { type LocalMcpTargetRead, readTargetConfig } from '@ostral/shared/local-mcp/config/guarded-write';
import type { CustomMcpTarget } from '@ostral/shared/local-mcp/credentials/credential-reference';
import { type Failure, failure } from '@ostral/shared/local-mcp/failure';
import {
  configPathOf,
  findLocalMcpWorkspace,
  inspectWorkspace,
  type LocalMcpWorkspace,
  WORKSPACE_NOT_FOUND,
} from '../workspace';

export type ChangeFailure = Failure<
  'workspace_not_found' | 'target_invalid_json' | 'invalid_config' | 'invalid_key' | 'conflict'
>;
export type Outcome<Success> = ({ ok: true } & Success) | ChangeFailure;

export interface TargetRequest {
  workspaceId: string;
  targetScope: LocalMcpScope;
}

export type EntryRequest = TargetRequest & { key: string };

/** The file that a change is about, as it was when the change was computed. */
export interface OpenTarget {
  workspace: LocalMcpWorkspace;
  target: LocalMcpScopedPathParams;
  read: LocalMcpTargetRead;
}

export async function openTarget({ workspaceId, targetScope }: TargetRequest): Promise<Outcome<OpenTarget>> {
  const workspace = findLocalMcpWorkspace(workspaceId);
  if (!workspace) return WORKSPACE_NOT_FOUND;
  const target = configPathOf(workspace, targetScope);
  const read = await readTargetConfig(target.path);
  return read.ok ? { ok: true, workspace, target, read } : read;
}

export async function openEntry(
  request: EntryRequest,
): Promise<Outcome<OpenTarget & { entry: McpServerConfig }>> {
  const opened = await openTarget(request);
  if (!opened.ok) return opened;
  const entry = findMcpServer(opened.read.parsed, request.key);
  return entry ? { ...opened, entry } : failure('invalid_key', `MCP server "${request.key}" does not exist`);
}

export function credentialTargetOf({ workspace, target }: OpenTarget, serverKey: string): CustomMcpTarget {
  return { workspaceId: workspace.id, scope: target.scope, serverKey };
}

export function appliedResult(
  { workspace, target }: OpenTarget,
  operation: McpPatchOperation,
  key: string,
  { backupPath }: { backupPath?: string },
): { ok: true } & LocalMcpApplyResult {
  return {
    ok: true,
    inspection: inspectWorkspace(workspace),
    targetPath: target.path,
    operation,
    key,
    ...(backupPath && { backupPath }),
  };
}
