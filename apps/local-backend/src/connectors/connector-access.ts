/*
 * Reaches a connector's MCP server, either for a trial handshake when an app is connected or to
 * relay a request. Both ways fill in the headers from the environment first, and both turn
 * failures into a 502 with a message for the user. Refused credentials get their own class, so
 * that callers can tell them from a server that is down.
 */
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import {
  StreamableHTTPClientTransport,
  StreamableHTTPError,
} from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Context } from 'hono';
import type { BackendContext } from '../family';
import { ApiError } from '../http/api-error';
import { forward, type UpstreamAnswer } from '../http/forward';
import type { Connector } from './connectors-file';

const CHECK_TIMEOUT_MS = 10_000;

type Env = BackendContext['env'];

const unusable = (message: string) => new ApiError(502, 'connector_unusable', message);

const unreachable = ({ name }: Connector) =>
  unusable(
    `${name} did not answer as an MCP server. Check that it is running, and its "url" in connectors.json.`,
  );

/** Never passed on as a 401, which the app would take for the end of its own sign-in. */
export class CredentialsRefused extends ApiError {
  constructor({ name }: Connector) {
    super(
      502,
      'connector_unusable',
      `${name} refused its credentials. Check its "headers" in connectors.json.`,
    );
  }
}

/**
 * A plain string goes out as it is. With `{ variable: 'KEY', prefix: 'Bearer ' }` and KEY set to
 * `abc`, the header becomes `Bearer abc`.
 */
function resolveHeaders({ name, headers }: Connector, env: Env): Record<string, string> {
  return Object.fromEntries(
    Object.entries(headers).map(([header, value]) => {
      if (typeof value === 'string') return [header, value];
      const secret = env[value.variable];
      // An empty variable counts as unset. The message names the variable and not its value.
      if (!secret)
        throw unusable(`${name} has no key. Set the variable ${value.variable} and restart Ostral.`);
      return [header, value.prefix + secret];
    }),
  );
}

/** Resolves when the server completes a handshake. What it answers otherwise may quote a secret, and is dropped. */
export async function checkConnector(connector: Connector, env: Env): Promise<void> {
  // A redirect fails the check, so the headers aren't sent on to another address.
  const transport = new StreamableHTTPClientTransport(new URL(connector.url), {
    requestInit: { headers: resolveHeaders(connector, env), redirect: 'error' },
  });
  const client = new Client({ name: 'ostral', version: '1.0.0' });
  try {
    await client.connect(transport, { timeout: CHECK_TIMEOUT_MS });
  } catch (error) {
    // A 403 counts as a refusal here, unlike in `forwardToConnector`, where only a 401 does.
    const refused = error instanceof StreamableHTTPError && (error.code === 401 || error.code === 403);
    throw refused ? new CredentialsRefused(connector) : unreachable(connector);
  } finally {
    // Also runs after a success, as the connection served only for the check.
    await client.close();
  }
}

export async function forwardToConnector(
  c: Context,
  connector: Connector,
  env: Env,
  replacedBody?: string,
): Promise<UpstreamAnswer> {
  // The headers are resolved before `forward` is called, so a missing key throws its own message
  // and isn't reported as an unreachable server.
  const answer = await forward(c, connector.url, resolveHeaders(connector, env), replacedBody).catch(() => {
    throw unreachable(connector);
  });
  // Other statuses, 403 and 500 included, go back to the caller as the server's own answer.
  if (answer.status !== 401) return answer;
  answer.discard();
  throw new CredentialsRefused(connector);
}
