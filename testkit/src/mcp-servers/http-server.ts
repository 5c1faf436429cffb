/*
 * Serves MCP over loopback HTTP without sessions. Each admitted request gets its own call of
 * `createServer` and its own transport, and the server is closed along with the response. The
 * token is checked before a request reaches the MCP code, which then takes only POST.
 */
import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http';
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { startLoopbackServer } from '../loopback-server';
import { createNotesServer } from './notes-server';

/** Answers one request of the streamable HTTP transport, without sessions. */
export async function serveMcp(
  server: McpServer,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (request.method !== 'POST') return void response.writeHead(405).end();
  const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined });
  // Registered before the request is handled, so that a client that hangs up early also ends the
  // server.
  response.on('close', () => void server.close());
  await server.connect(transport);
  await transport.handleRequest(request, response);
}

/** A real MCP server over HTTP at `mcpUrl`. Given a `token`, it refuses every request without it. */
export async function startHttpMcpServer({
  token,
  createServer = createNotesServer,
}: {
  token?: string;
  createServer?: () => McpServer;
} = {}) {
  const seenHeaders: IncomingHttpHeaders[] = [];
  const server = await startLoopbackServer((request, response) => {
    // Noted before the token check, so refused requests are listed too.
    seenHeaders.push(request.headers);
    if (token && request.headers.authorization !== `Bearer ${token}`) response.writeHead(401).end();
    else void serveMcp(createServer(), request, response);
  });
  return { ...server, mcpUrl: `${server.url}/mcp`, seenHeaders };
}
