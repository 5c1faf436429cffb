import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { CallToolResultSchema } from '@modelcontextprotocol/sdk/types.js';
import { onTestFinished } from 'vitest';

/** Speaks MCP to an in-process tool server, so that its schemas are listed and applied as they are for the engine. */
export async function connectToolServer(server: {
  instance: { connect(transport: Transport): Promise<void> };
}) {
  const [clientEnd, serverEnd] = InMemoryTransport.createLinkedPair();
  const client = new Client({ name: 'test', version: '1.0.0' });
  await server.instance.connect(serverEnd);
  await client.connect(clientEnd);
  onTestFinished(() => client.close());

  return {
    toolNames: async () => (await client.listTools()).tools.map(({ name }) => name),
    async call(name: string, args: Record<string, unknown> = {}) {
      const { content, isError = false } = CallToolResultSchema.parse(
        await client.callTool({ name, arguments: args }),
      );
      return { text: content.map((item) => (item.type === 'text' ? item.text : '')).join(''), isError };
    },
  };
}
