import type { McpHttpServerConfig, McpSSEServerConfig, Query } from '@anthropic-ai/claude-agent-sdk';
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import { debug } from '../../logging/debug';
import { SilentServers } from '../../mcp/silent-servers';
import type { EngineMessage } from '../adapter/engine-message';
import type { McpServerMap } from '../launch/mcp-servers';

/** For each step of a reconnection, since the user's message waits behind it. */
const WAIT_MS = 3000;

type RemoteServer = McpHttpServerConfig | McpSSEServerConfig;

const isDown = ({ status }: { status: string }) => status === 'failed' || status === 'pending';

/** Any answer will do, and so will a refused connection: neither keeps the engine waiting. */
async function isStalled({ url, headers }: RemoteServer): Promise<boolean> {
  const signal = AbortSignal.timeout(WAIT_MS);
  try {
    const answer = await fetch(url, {
      method: 'POST',
      headers: {
        ...headers,
        'Content-Type': 'application/json',
        Accept: 'application/json, text/event-stream',
      },
      body: JSON.stringify({ jsonrpc: '2.0', id: 0, method: 'ping' }),
      redirect: 'manual',
      signal,
    });
    await answer.body?.cancel();
    return false;
  } catch {
    return signal.aborted;
  }
}

/**
 * Reconnects a process's outside MCP servers after an outage. The engine never comes back to one that was down as
 * it started, and after a broken connection it refuses calls between its own attempts, for many seconds.
 */
export class LostServers {
  /** Keeps an ordinary send from asking the engine anything. */
  private isSuspected = false;
  private readonly silent = new SilentServers<boolean>((isStalled) => isStalled);

  constructor(private readonly query: Pick<Query, 'mcpServerStatus' | 'reconnectMcpServer'>) {}

  /** Every turn opens with a report of the servers. */
  observeMessage(message: EngineMessage): void {
    if (message.type === 'system' && message.subtype === 'init')
      this.isSuspected ||= message.mcp_servers.some(isDown);
  }

  observeEvent(event: AgentEvent): void {
    if (event.type === 'tool_result' && event.isError)
      this.isSuspected ||= parseQualifiedToolName(event.toolName) !== null;
  }

  /** A server that is still down stays so, and the turn's report has it tried again before the next. */
  async reconnect(servers: McpServerMap = {}): Promise<void> {
    if (!this.isSuspected) return;
    this.isSuspected = false;
    const statuses = (await withDeadline(this.query.mcpServerStatus(), WAIT_MS)) ?? [];
    await Promise.all(
      statuses.filter(isDown).map(async ({ name }) => {
        const server = servers[name];
        if (!server || server.type === 'sdk') return;
        // The engine takes no message while it reconnects, and gives a silent server half a minute.
        if ('url' in server && (await this.silent.waitFor(name, () => isStalled(server))) !== false) return;
        // The failure's text is the server's own, and may quote a secret.
        await withDeadline(this.query.reconnectMcpServer(name), WAIT_MS).catch(() =>
          debug(`[send] The MCP server ${name} is still down`),
        );
      }),
    );
  }
}
