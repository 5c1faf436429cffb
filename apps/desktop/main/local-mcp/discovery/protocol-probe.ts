/*
 * Connects to a hosted MCP server, lists its tools and sorts the outcome into verified,
 * auth_required or failed. The transport gets a restricted fetch, a list of tools goes through
 * verified, and a rejection goes through explain, so callers receive a failed probe as a value and
 * not as an exception. A sign-in request that arrives during the probe replaces either outcome.
 */
import type { Tool } from '@modelcontextprotocol/sdk/types.js';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { classifyLocalMcpTool } from '@ostral/core/local-mcp/classify-tool';
import type { RemoteMcpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import type { LocalMcpToolSnapshot } from '@ostral/core/local-mcp/server-records';
import { compactText } from '@ostral/shared/local-mcp/secrets/redact-text';
import { extractHttpStatus, rootErrorClass } from '@ostral/shared/mcp/error-chain';
import { createRemoteTransport, probeTools } from '@ostral/shared/mcp/probe-tools';
import {
  createHostedMcpDiscoveryFetch,
  type DiscoveryNetwork,
  McpDiscoveryTimeoutError,
} from './discovery-fetch';

const MAX_TOOL_SNAPSHOTS = 25;
const MAX_TOOL_DESCRIPTION_CHARS = 180;

export type ProtocolProbeResult =
  | { kind: 'verified'; tools: LocalMcpToolSnapshot[]; toolCount: number }
  | { kind: 'auth_required'; message: string }
  | { kind: 'failed'; message: string; errorClass: string };

function snapshot(tool: Tool): LocalMcpToolSnapshot {
  const { classification, evidence } = classifyLocalMcpTool(tool);
  // A missing or empty description leaves the key out of the snapshot altogether.
  const description = tool.description && compactText(tool.description, MAX_TOOL_DESCRIPTION_CHARS);
  return {
    name: tool.name,
    ...(description && { description }),
    classification,
    classificationEvidence: evidence,
  };
}

/**
 * The cap applies to the snapshots and not to the count: 40 tools give 25 snapshots and a
 * toolCount of 40.
 */
function verified(tools: Tool[]): ProtocolProbeResult {
  return {
    kind: 'verified',
    tools: tools.slice(0, MAX_TOOL_SNAPSHOTS).map(snapshot),
    toolCount: tools.length,
  };
}

function explain(error: unknown): ProtocolProbeResult {
  const status = extractHttpStatus(error);
  const message = toErrorMessage(error);
  // Either sign is enough, the status or the wording, so an error that carries no HTTP status can
  // still count as auth_required.
  if (
    status === 401 ||
    status === 403 ||
    /unauthorized|forbidden|authentication|oauth|sign in|login/i.test(message)
  )
    return {
      kind: 'auth_required',
      message: 'Hosted MCP endpoint responded with an authentication requirement.',
    };
  return { kind: 'failed', message: compactText(message), errorClass: rootErrorClass(error) };
}

export async function probeHostedMcpProtocol(
  config: RemoteMcpServerConfig,
  { timeoutMs, ...network }: DiscoveryNetwork & { timeoutMs: number },
): Promise<ProtocolProbeResult> {
  // The error passed to the callback becomes the abort reason, which ends the whole probe and not
  // just the one request.
  const oversized = new AbortController();
  const fetch = createHostedMcpDiscoveryFetch(network, (error) => oversized.abort(error));
  let signIn: ProtocolProbeResult | undefined;
  const result = await probeTools(createRemoteTransport(config, { fetch }), {
    clientName: 'ostral-hosted-mcp-url-review',
    timeoutMs,
    timeoutError: (ms) => new McpDiscoveryTimeoutError(ms),
    onUrlElicitation({ message }) {
      // Kept aside because the probe is still running at this point and may yet succeed or fail in
      // its own way.
      signIn = {
        kind: 'auth_required',
        message: compactText(message) || 'Server requested browser sign-in.',
      };
    },
    signal: oversized.signal,
  }).then(verified, explain);
  // The server's request to sign in outranks the probe's own result, even a verified one.
  return signIn ?? result;
}
