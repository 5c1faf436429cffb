import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { type CallToolResult, CallToolResultSchema, type Tool } from '@modelcontextprotocol/sdk/types.js';
import { type Attributes, type Span, SpanStatusCode, trace } from '@opentelemetry/api';
import { toError, toErrorMessage } from '@ostral/core/errors/error-message';
import { redactUrlPreview } from '../local-mcp/secrets/redact-config';
import { failureAttributes } from './error-chain';
import { listAllTools } from './list-all-tools';
import { OwnedStdioTransport } from './stdio-transport';

export type McpClientConfig =
  | { transport: 'stdio'; command: string; args?: string[]; env?: Record<string, string> }
  | { transport: 'http'; url: string; headers?: Record<string, string> };

/** Never the arguments, the environment or the headers. */
function spanAttributes(config: McpClientConfig): Attributes {
  if (config.transport === 'stdio') return { 'mcp.transport': 'stdio', 'mcp.command': config.command };
  const slug = new URL(config.url).pathname.split('/').findLast(Boolean);
  return {
    'mcp.transport': 'http',
    'mcp.url': redactUrlPreview(config.url),
    ...(slug && { 'mcp.server_slug': slug }),
  };
}

/** The main process's own client of one MCP server. Make one for each check or call, and close it. */
export class QuelmMcpClient {
  private readonly client = new Client({ name: 'ostral', version: '1.0.0' });
  private readonly transport: Transport;
  private connected = false;
  /** Also while connecting: an attempt that the caller gave up on must not stay open. */
  private isOpen = false;
  /** The health check's list, which serves the first `listTools` only. */
  private cachedTools: Tool[] | undefined;

  constructor(private readonly config: McpClientConfig) {
    this.transport =
      config.transport === 'stdio'
        ? new OwnedStdioTransport(config)
        : new StreamableHTTPClientTransport(new URL(config.url), {
            requestInit: { headers: config.headers },
          });
  }

  async connect(): Promise<void> {
    if (this.connected) return;
    await this.traced('mcp.connect', async (span) => {
      this.isOpen = true;
      await this.client.connect(this.transport);
      try {
        this.cachedTools = await listAllTools(this.client);
      } catch (cause) {
        this.isOpen = false;
        await this.client.close().catch(() => undefined);
        throw new Error(`MCP connection failed health check: ${toErrorMessage(cause)}`, { cause });
      }
      span.setAttribute('mcp.tool_count', this.cachedTools.length);
      this.connected = true;
    });
  }

  async listTools(): Promise<Tool[]> {
    await this.connect();
    const cached = this.cachedTools;
    this.cachedTools = undefined;
    return cached ?? listAllTools(this.client);
  }

  /**
   * A result that the server marks as an error is returned, not thrown. So is one that breaks the tool's own output
   * schema: the library's `callTool` would report it like a refused call, although the tool has run. The library gives up on
   * a tool after a minute, unless `timeout` says otherwise.
   */
  async callTool(
    name: string,
    args: Record<string, unknown>,
    options?: { timeout?: number },
  ): Promise<CallToolResult> {
    await this.connect();
    const request = { method: 'tools/call', params: { name, arguments: args } } as const;
    return this.client.request(request, CallToolResultSchema, options);
  }

  async close(): Promise<void> {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.connected = false;
    await this.traced('mcp.close', () => this.client.close());
  }

  private async traced(name: string, work: (span: Span) => Promise<void>): Promise<void> {
    const span = trace.getTracer('ostral-mcp').startSpan(name, { attributes: spanAttributes(this.config) });
    try {
      await work(span);
    } catch (error) {
      span.setAttributes(failureAttributes(error));
      span.setStatus({ code: SpanStatusCode.ERROR, message: toErrorMessage(error) });
      span.recordException(toError(error));
      throw error;
    } finally {
      span.end();
    }
  }
}
