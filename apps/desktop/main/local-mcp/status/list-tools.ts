/*
 * Lists a server's tools over a connection made for this purpose and returns a failed probe as a
 * value instead of throwing it. Commands and remote servers each prepare their own transport, and
 * both hand it to the same probe, which runs the listing under the time limit. The probe also
 * notices when the server or the OAuth driver wants a browser, and that sign-in then replaces the
 * result.
 */
import { UnauthorizedError } from '@modelcontextprotocol/sdk/client/auth.js';
import type { FetchLike, Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { Tool } from '@modelcontextprotocol/sdk/types.js';
import type {
  McpServerConfig,
  RemoteMcpServerConfig,
  StdioMcpServerConfig,
} from '@ostral/core/local-mcp/mcp-config';
import { limitResponseBody } from '@ostral/shared/mcp/limit-response-body';
import { createRemoteTransport, probeTools } from '@ostral/shared/mcp/probe-tools';
import { OwnedStdioTransport } from '@ostral/shared/mcp/stdio-transport';
import { commandExists, isCommandPath } from '@ostral/shared/process/command-exists';
import type { LocalMcpOAuthCredentialProvider } from '../oauth/oauth-provider';
import {
  LocalMcpCheckAuthElicitationError,
  LocalMcpCheckTimeoutError,
  LocalMcpMissingCommandError,
  LocalMcpResponseTooLargeError,
  type SignInRequest,
} from './check-errors';

const MAX_REMOTE_RESPONSE_BYTES = 1024 * 1024;

export interface ListToolsOptions {
  timeoutMs: number;
  authProvider?: LocalMcpOAuthCredentialProvider;
}

/** `stderr` is the end of what a command wrote there, not yet redacted. */
type Listing = ({ ok: true; tools: Tool[] } | { ok: false; error: unknown }) & { stderr?: string };

async function probe(
  transport: Transport,
  { timeoutMs, authProvider }: ListToolsOptions,
  signal?: AbortSignal,
): Promise<Listing> {
  let elicitation: SignInRequest | undefined;
  const listing = await probeTools(transport, {
    clientName: 'ostral-local-mcp-check',
    timeoutMs,
    timeoutError: (ms) => new LocalMcpCheckTimeoutError(ms),
    onUrlElicitation(request) {
      elicitation = { ...request, source: 'mcp_elicitation' };
    },
    signal,
  }).then<Listing, Listing>(
    (tools) => ({ ok: true, tools }),
    (error: unknown) => ({ ok: false, error }),
  );
  // This is read after the probe has settled, so that an address which came up while connecting is
  // seen. It takes precedence over a request from the server itself.
  const url = authProvider?.authorizationUrl;
  const signIn: SignInRequest | undefined = url
    ? { url, message: 'Sign in to continue.', source: 'oauth_provider' }
    : elicitation;
  // A wanted sign-in makes even a successful listing fail; the error of a failed one survives as
  // the cause.
  if (!signIn) return listing;
  return {
    ok: false,
    error: new LocalMcpCheckAuthElicitationError(signIn, listing.ok ? undefined : listing.error),
  };
}

async function listCommandTools(config: StdioMcpServerConfig, options: ListToolsOptions): Promise<Listing> {
  const { command } = config;
  const searchPath = config.env?.PATH ?? process.env.PATH ?? '';
  // Looking for the command first tells a missing program from one that started and then exited,
  // and lets the error name where it was sought.
  if (!(await commandExists(command, searchPath)))
    return {
      ok: false,
      error: new LocalMcpMissingCommandError(command, isCommandPath(command) ? command : searchPath),
    };
  const transport = new OwnedStdioTransport(config);
  // Properties are evaluated in order, so the probe has ended before errorOutput is read. Swapped,
  // stderr would be taken before the command had run.
  return { ...(await probe(transport, options)), stderr: transport.errorOutput.trim() };
}

async function listRemoteTools(config: RemoteMcpServerConfig, options: ListToolsOptions): Promise<Listing> {
  // An origin is scheme, host and port, so the same host on another port gets none of the
  // configured headers.
  const { origin } = new URL(config.url);
  const oversized = new AbortController();
  let refused = false;

  const boundedFetch: FetchLike = async (url, init) => {
    // The OAuth driver uses this fetch too, and the server's keys are not for the hosts that it visits.
    const toServer = new URL(url).origin === origin;
    const headers = new Headers(init?.headers);
    if (toServer) for (const [name, value] of Object.entries(config.headers ?? {})) headers.set(name, value);
    const response = await fetch(url, { ...init, headers });
    // A 401 from another host that the OAuth driver visits says nothing about the server, so it
    // does not count.
    if (toServer && response.status === 401) refused = true;
    // The limit of 1024 * 1024 = 1,048,576 bytes holds for each response by itself, those of OAuth
    // hosts included. One error serves twice: it aborts the probe through its signal and goes back
    // to the limiter.
    return limitResponseBody(response, MAX_REMOTE_RESPONSE_BYTES, () => {
      const error = new LocalMcpResponseTooLargeError(MAX_REMOTE_RESPONSE_BYTES);
      oversized.abort(error);
      return error;
    });
  };

  const transport = createRemoteTransport(config, {
    fetch: boundedFetch,
    authProvider: options.authProvider,
  });
  const listing = await probe(transport, options, oversized.signal);
  // After a refusal the driver tries OAuth. On a server without it, that failure would hide the refusal.
  const hidesRefusal = refused && options.authProvider && !options.authProvider.authorizationUrl;
  return !listing.ok && hidesRefusal ? { ok: false, error: new UnauthorizedError() } : listing;
}

/** Connects to a server whose credentials are filled in and lists its tools. It leaves no process or connection. */
export function listToolsForConfig(config: McpServerConfig, options: ListToolsOptions): Promise<Listing> {
  return config.type === 'stdio' ? listCommandTools(config, options) : listRemoteTools(config, options);
}
