import { join } from 'node:path';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { WebStandardStreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/webStandardStreamableHttp.js';
import { z } from 'zod';
import type { Family } from '../family';
import { indexDocs } from './docs-index';

type Search = ReturnType<typeof indexDocs>;

/** A search takes the longer the more words it has, and anyone on this machine may ask. */
const MAX_QUERY_LENGTH = 300;

function createDocsServer(search: Search): McpServer {
  const server = new McpServer({ name: 'tarnovels-docs', version: '1.0.0' });
  server.registerTool(
    'SearchTarnovel',
    {
      description:
        "Searches Ostral's own documentation: its features, configuration files and rich content blocks.",
      inputSchema: { query: z.string().describe('A few words on what to look up') },
      annotations: { readOnlyHint: true },
    },
    ({ query }) => {
      const hits = search(query.slice(0, MAX_QUERY_LENGTH)).map(
        ({ file, text }) => `Source: ${file}\n\n${text}`,
      );
      return {
        content: [
          { type: 'text', text: hits.join('\n\n---\n\n') || 'The documentation has nothing on this.' },
        ],
      };
    },
  );
  return server;
}

/** The documentation as a stateless MCP server. It reveals only the files that ship with the application. */
export const docsFamily: Family = {
  name: 'docs',
  publicRoutes(app, { resourcesDir }) {
    let index: Search | undefined;
    const search: Search = (query) => {
      index ??= indexDocs(join(resourcesDir, 'docs'));
      return index(query);
    };

    app.post('/docs/mcp', async ({ req }) => {
      const transport = new WebStandardStreamableHTTPServerTransport({ enableJsonResponse: true });
      await createDocsServer(search).connect(transport);
      return transport.handleRequest(req.raw);
    });
    // Clients ask for an event stream, and would take a 401 for a demand to sign in.
    app.all('/docs/mcp', (c) => c.body(null, 405, { Allow: 'POST' }));
  },
};
