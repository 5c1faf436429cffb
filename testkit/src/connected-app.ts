import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import type { IncomingHttpHeaders } from 'node:http';
import { join } from 'node:path';
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';
import { type LoopbackServer, startLoopbackServer } from './loopback-server';

type ToolArguments = Record<string, unknown>;

interface LoopbackAppOptions {
  slug: string;
  name?: string;
  /** Each tool takes any arguments and answers text, or else JSON. One that throws answers an error result. */
  tools?: Record<string, (args: ToolArguments) => unknown>;
  /** Declared for each tool, though none answers structured content. */
  outputSchema?: { type: 'object' };
  /** As in connectors.json. */
  headers?: Record<string, string | { variable: string; prefix?: string }>;
  selfIdentifiers?: string[];
  /** A request that it turns down is answered 401. */
  admit?(headers: IncomingHttpHeaders): boolean;
}

export interface LoopbackApp extends LoopbackServer {
  calls: { name: string; args: ToolArguments }[];
}

function createServer(
  { slug, tools = {}, outputSchema }: LoopbackAppOptions,
  calls: LoopbackApp['calls'],
): Server {
  const server = new Server({ name: slug, version: '1.0.0' }, { capabilities: { tools: {} } });
  server.setRequestHandler(ListToolsRequestSchema, () => ({
    tools: Object.keys(tools).map((name) => ({
      name,
      description: `Runs ${name}`,
      inputSchema: { type: 'object' },
      outputSchema,
    })),
  }));
  server.setRequestHandler(CallToolRequestSchema, async ({ params: { name, arguments: args = {} } }) => {
    calls.push({ name, args });
    try {
      const tool = tools[name];
      if (!tool) throw new Error(`Unknown tool ${name}`);
      const result = await tool(args);
      return {
        content: [{ type: 'text', text: typeof result === 'string' ? result : JSON.stringify(result ?? {}) }],
      };
    } catch (error) {
      return { content: [{ type: 'text', text: String(error) }], isError: true };
    }
  });
  return server;
}

/**
 * A real MCP server on loopback, listed as an app of the local backend that keeps its data in `backendDataDir`.
 * It still has to be connected, and closed.
 */
export async function startLoopbackApp(
  backendDataDir: string,
  options: LoopbackAppOptions,
): Promise<LoopbackApp> {
  const { slug, name = slug, headers, selfIdentifiers, admit = () => true } = options;
  const calls: LoopbackApp['calls'] = [];
  const server = await startLoopbackServer(async (request, response) => {
    if (!admit(request.headers)) return void response.writeHead(401).end();
    if (request.method !== 'POST') return void response.writeHead(405).end();
    const transport = new StreamableHTTPServerTransport({ enableJsonResponse: true });
    await createServer(options, calls).connect(transport);
    await transport.handleRequest(request, response);
  });

  const path = join(backendDataDir, 'connectors.json');
  const listed: unknown[] = existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')).connectors : [];
  mkdirSync(backendDataDir, { recursive: true });
  writeFileSync(
    path,
    JSON.stringify({ connectors: [...listed, { slug, name, url: server.url, headers, selfIdentifiers }] }),
  );
  return { ...server, calls };
}
