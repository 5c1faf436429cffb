import type { McpServerConfig, Options, Query, SDKUserMessage } from '@anthropic-ai/claude-agent-sdk';
import { checkIdentifier, sanitizeContent } from './boundary-rules';
import { loadSdk } from './load-sdk';
import { mapValues } from './plain-data';

/** The engine calls this when its OAuth token is rejected. */
export type GetOAuthToken = (context: { signal: AbortSignal }) => Promise<string | null>;

export interface QueryInput {
  prompt: string | AsyncIterable<SDKUserMessage>;
  /** The SDK reads `getOAuthToken`, but its published types leave it out. */
  options?: Options & { getOAuthToken?: GetOAuthToken };
}

function sanitizeServers(servers: Record<string, McpServerConfig>): Record<string, McpServerConfig> {
  return mapValues(servers, (server, key, index) => {
    checkIdentifier(key, `mcpServers.{${index}}.key`);
    if ('name' in server && typeof server.name === 'string')
      checkIdentifier(server.name, `mcpServers.${key}.name`);
    return sanitizeContent(server, `mcpServers.${key}`);
  });
}

async function* sanitizeStream(messages: AsyncIterable<SDKUserMessage>): AsyncGenerator<SDKUserMessage> {
  for await (const message of messages) yield sanitizeContent(message, 'query.prompt');
}

/** `env` is never inspected: its values reach the child exactly as they were set. */
function sanitizeOptions({ env, mcpServers, ...rest }: Options): Options {
  const servers = mcpServers && { mcpServers: sanitizeServers(mcpServers) };
  return {
    ...sanitizeContent(rest, 'query.options'),
    ...(env && { env }),
    ...servers,
    // Their headers and variables hold secrets, and every user of the machine can read a command line.
    mcpServersDelivery: 'initialize',
    settingsDelivery: 'initialize',
  };
}

/** The SDK's `query`, with everything that goes in, now or through `setMcpServers`, sanitized first. */
export function query({ prompt, options }: QueryInput): Query {
  const isText = typeof prompt === 'string';
  const handle = loadSdk().query({
    prompt: isText ? sanitizeContent(prompt, 'query.prompt') : sanitizeStream(prompt),
    options: {
      ...(options && sanitizeOptions(options)),
      // Such a prompt quotes text from anywhere, in which the engine would read "@path" and run "/command".
      ...(isText && { verbatimPrompts: true }),
    },
  });
  const setMcpServers = handle.setMcpServers.bind(handle);
  handle.setMcpServers = (servers) => setMcpServers(sanitizeServers(servers));
  return handle;
}
