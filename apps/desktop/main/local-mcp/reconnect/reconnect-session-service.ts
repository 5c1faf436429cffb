/*
 * Turns a request from a server's page into a session whose first message is a prepared prompt.
 * Each public method checks that the request still fits the server it names, answers with a
 * `Failure` if not, and otherwise hands a name and a prompt to `open`. No session is created for a
 * refused request.
 */
import {
  hasLocalMcpReconnectContext,
  isActionableLocalMcpReconnectStatus,
} from '@ostral/core/local-mcp/reconnect-gates';
import {
  type LocalMcpCredentialHelpParams,
  statusBelongsToEntry,
} from '@ostral/core/local-mcp/server-records';
import { type Failure, failure } from '@ostral/shared/local-mcp/failure';
import {
  buildLocalMcpCredentialHelpPrompt,
  buildLocalMcpReconnectPrompt,
  type ReconnectRequest,
} from './prompts';

/**
 * The two calls needed from the session manager, so that anything with this shape can be passed
 * in.
 */
interface SessionStarter {
  createSession(workspaceId: string, options: { name: string }): Promise<{ id: string }>;
  sendMessage(sessionId: string, text: string): Promise<unknown>;
}

type Opened = { ok: true; sessionId: string };

/** Opens an ordinary session in which the agent helps to repair a server. */
export class LocalMcpReconnectSessionService {
  constructor(private readonly sessionManager: SessionStarter) {}

  async createReconnectSession(
    request: ReconnectRequest,
  ): Promise<Opened | Failure<'status_mismatch' | 'not_reconnectable' | 'missing_diagnostic'>> {
    const { workspaceId, server, status } = request;
    // This check comes first because the later two judge the status alone: an actionable status of
    // another or since edited entry would pass them and describe the wrong server.
    if (!statusBelongsToEntry(status, server, workspaceId))
      return failure(
        'status_mismatch',
        'MCP status no longer matches this config. Check the server again before reconnecting.',
      );
    if (!isActionableLocalMcpReconnectStatus(status))
      return failure('not_reconnectable', 'This MCP status does not support reconnect.');
    if (!hasLocalMcpReconnectContext(status))
      return failure(
        'missing_diagnostic',
        'Check this MCP server again so Ostral has diagnostic context for reconnect.',
      );
    return this.open(workspaceId, `Reconnect ${server.key}`, buildLocalMcpReconnectPrompt(request));
  }

  async createCredentialHelpSession(
    request: LocalMcpCredentialHelpParams,
  ): Promise<Opened | Failure<'missing_credential_slot'>> {
    const { workspaceId, server, slot } = request;
    // An entry without `credentialSlots` is refused like one whose list lacks the slot. With slots
    // at `a` and `b`, a request for `c` gets `missing_credential_slot`.
    if (!server.credentialSlots?.some(({ location }) => location === slot)) {
      const message =
        'This credential slot is no longer present. Refresh local connections before asking Ostral for help.';
      return failure('missing_credential_slot', message);
    }
    return this.open(workspaceId, `Set up ${server.key}`, buildLocalMcpCredentialHelpPrompt(request));
  }

  private async open(workspaceId: string, name: string, prompt: string): Promise<Opened> {
    // The session must exist first, since the message is sent to its id. A rejection from either
    // call reaches the caller as it is and does not become a `Failure`.
    const { id } = await this.sessionManager.createSession(workspaceId, { name });
    await this.sessionManager.sendMessage(id, prompt);
    return { ok: true, sessionId: id };
  }
}
