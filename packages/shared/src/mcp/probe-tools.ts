import type { OAuthClientProvider } from '@modelcontextprotocol/sdk/client/auth.js';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { SSEClientTransport } from '@modelcontextprotocol/sdk/client/sse.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { FetchLike, Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { ElicitRequestSchema, type Tool } from '@modelcontextprotocol/sdk/types.js';
import type { RemoteMcpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { listAllTools } from './list-all-tools';
import { withTimeout } from './with-timeout';

interface ProbeOptions {
  clientName: string;
  /** For the handshake, and again for the listing. */
  timeoutMs: number;
  timeoutError(ms: number): Error;
  /** Hears of the server's requests to open a page. Every request is declined. */
  onUrlElicitation(request: { url: string; message: string }): void;
  /** Ends the probe with its reason. A transport reports a broken event stream to nobody who waits on it. */
  signal?: AbortSignal;
}

export function createRemoteTransport(
  { type, url }: RemoteMcpServerConfig,
  options: { fetch: FetchLike; authProvider?: OAuthClientProvider },
): Transport {
  return type === 'sse'
    ? new SSEClientTransport(new URL(url), options)
    : new StreamableHTTPClientTransport(new URL(url), options);
}

/** Connects, lists the tools and closes the transport, whatever happens. */
export async function probeTools(transport: Transport, options: ProbeOptions): Promise<Tool[]> {
  const { clientName, timeoutMs, timeoutError, onUrlElicitation, signal } = options;
  const client = new Client(
    { name: clientName, version: '1.0.0' },
    { capabilities: { elicitation: { url: {} } } },
  );
  client.setRequestHandler(ElicitRequestSchema, ({ params }) => {
    if (params.mode === 'url') onUrlElicitation({ url: params.url, message: params.message });
    return { action: 'decline' };
  });
  const aborted = new Promise<never>((_, reject) =>
    signal?.addEventListener('abort', () => reject(signal.reason)),
  );
  const step = <T>(work: Promise<T>) => withTimeout(Promise.race([aborted, work]), timeoutMs, timeoutError);
  try {
    await step(client.connect(transport));
    return await step(listAllTools(client));
  } finally {
    await transport.close().catch(() => undefined);
  }
}
