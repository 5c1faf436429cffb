/*
 * Answers two separate questions about a server's status: whether its kind of failure is one to
 * act on, and whether it carries any detail to work with. Both only read the status.
 */
import type { LocalMcpFailureReason, LocalMcpServerStatus } from './server-records';

const LOCAL_MCP_RECONNECTABLE_STATUS_KINDS = new Set<LocalMcpServerStatus['status']>([
  'missing_dependency',
  'needs_auth',
  'start_failed',
]);

const LOCAL_MCP_RECONNECTABLE_REASONS = new Set<LocalMcpFailureReason>([
  'auth_required',
  'credential_missing',
  'credential_expired',
  'credential_store_unavailable',
  'missing_dependency',
  'config_invalid',
  'response_too_large',
  'process_start_failed',
]);

/** Whether the agent could do something about this status. */
export function isActionableLocalMcpReconnectStatus({ status, diagnostic }: LocalMcpServerStatus): boolean {
  // A reason decides alone: "needs_auth" with the reason "timeout" gives false, and "unavailable"
  // with "auth_required" gives true.
  return diagnostic?.reason
    ? LOCAL_MCP_RECONNECTABLE_REASONS.has(diagnostic.reason)
    : LOCAL_MCP_RECONNECTABLE_STATUS_KINDS.has(status);
}

export function hasLocalMcpReconnectContext({ diagnostic, toolCount, tools }: LocalMcpServerStatus): boolean {
  const texts = [diagnostic?.message, diagnostic?.detail, diagnostic?.errorClass, diagnostic?.authUrl?.url];
  // A tool count of 0 is context too, unlike blank texts or an empty tool list.
  return texts.some((text) => text?.trim()) || toolCount !== undefined || Boolean(tools?.length);
}
