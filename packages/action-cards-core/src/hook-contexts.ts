import type { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';
import type { AccountResolver } from './accounts';
import type { AccountSlug } from './action-card';
import type { Result } from './result';
import type { McpDispatchError } from './send-error';

export interface McpCallTarget {
  /** The platform's slug. */
  integration: string;
  tool: string;
  account: AccountSlug;
}

/** The way to a vendor: the managed MCP server of one connected account. */
export interface WorkspaceMcpDispatcher {
  /** The tool's text parsed as JSON, or `{ raw }` when it is not JSON. */
  call(target: McpCallTarget, args: Record<string, unknown>): Promise<Result<unknown, McpDispatchError>>;
}

/** Attributes carry shapes, classes, counts and reasons: never message text or chat ids. */
export interface IntegrationLogger {
  span<T>(name: string, body: (logger: IntegrationLogger) => Promise<T>): Promise<T>;
  event(name: string, attributes?: Record<string, unknown>): void;
  warn(name: string, attributes?: Record<string, unknown>): void;
  setAttribute(name: string, value: unknown): void;
}

export type LocalExecError =
  | { class: 'execution_failed'; stderr?: string }
  | { class: 'timeout' }
  | { class: 'unsupported_platform' }
  | { class: 'not_delivered'; errorCode?: number; service?: string }
  | { class: 'outcome_unknown' }
  /** Handed over, but what became of it may not be read. */
  | { class: 'access_denied' };

export interface IMessageSendRequest {
  /** A phone number, an e-mail handle or a chat id. */
  to: string;
  body: string;
  service?: 'imessage' | 'sms';
  signal?: AbortSignal;
}

/** Senders that run on this machine. */
export interface LocalExecutor {
  imessage: { send(request: IMessageSendRequest): Promise<Result<{ messageId: string }, LocalExecError>> };
}

/** Built afresh for every call of a hook. */
export interface CreateContext {
  workspaceId: WorkspaceId;
  accounts: AccountResolver;
  mcp: WorkspaceMcpDispatcher;
  logger: IntegrationLogger;
  /** The agent's hint for a new card; otherwise the account that the card is routed through. */
  accountSlug?: AccountSlug | null;
}

export interface EditContext extends CreateContext {
  actionCardId: ActionCardId;
  accountSlug: AccountSlug | null;
}

export interface ExecuteContext extends EditContext {
  sessionId: string | null;
  localExec: LocalExecutor;
  /** Aborts when the send's time is up. `mcp` is bound to it. */
  signal: AbortSignal;
  retryAttempt: number;
}
