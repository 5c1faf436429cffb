/*
 * Translates the error codes of local MCP operations into a category and a recovery for the IPC
 * reply, and words the messages for a server that was saved but did not pass its health check. The
 * recovery follows from the category alone, so moving a code to another category can also change
 * whether a retry is offered.
 */
import type { IpcErrorCategory, IpcRecovery } from '@ostral/contract/envelope';
import type { LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';

export function categoryForLocalMcpPatchError(code: string): IpcErrorCategory {
  if (code === 'workspace_not_found') return 'resource_not_found';
  // A code that is not listed counts as bad input, and so ends up as terminal.
  return code === 'target_invalid_json' || code === 'conflict' ? 'conflict' : 'input_invalid';
}

export function recoveryForLocalMcpPatchError(code: string): IpcRecovery {
  return recoveryFor(categoryForLocalMcpPatchError(code));
}

export function categoryForStartOAuthError(code: string): IpcErrorCategory {
  if (code === 'workspace_not_found' || code === 'target_unavailable') return 'resource_not_found';
  if (code === 'credential_store_unavailable') return 'conflict';
  return code === 'authorization_failed' ? 'internal' : 'input_invalid';
}

export function recoveryForStartOAuthError(code: string): IpcRecovery {
  return recoveryFor(categoryForStartOAuthError(code));
}

/**
 * For example, authorization_failed is internal and offers a retry, while target_unavailable is
 * resource_not_found and does not.
 */
function recoveryFor(category: IpcErrorCategory): IpcRecovery {
  return { kind: category === 'conflict' || category === 'internal' ? 'retry' : 'terminal' };
}

type CheckOutcome = Pick<LocalMcpServerStatus, 'status' | 'diagnostic'>;

function describe({ status, diagnostic }: CheckOutcome): string {
  // Finishes the callers' sentences. The full stop is added only when there is no diagnostic
  // message to end them.
  return diagnostic?.message ? `${status}: ${diagnostic.message}` : `${status}.`;
}

export function credentialVerificationFailureMessage(outcome: CheckOutcome): string {
  return `Credential was stored, but the MCP health check is still ${describe(outcome)}`;
}

export function connectionVerificationFailureMessage(outcome: CheckOutcome): string {
  return `Connection was added, but the MCP health check is ${describe(outcome)}`;
}
