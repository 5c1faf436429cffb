/*
 * Offers servers to add, either from the built-in starter list or from a URL that the user pastes.
 * For a URL it guesses the transport, has the address judged, and probes the protocol only if the
 * address passed. The outcome becomes a candidate with a config and evidence to show; nothing is
 * installed or written here.
 */
import { lookup } from 'node:dns/promises';
import type {
  LocalMcpStarterCandidate,
  McpDiscoveryEvidence,
  McpHostedUrlCandidate,
} from '@ostral/core/local-mcp/candidates';
import type { RemoteMcpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { hashParts } from '@ostral/shared/local-mcp/config/fingerprint';
import { LOCAL_MCP_STARTERS } from '@ostral/shared/local-mcp/starters/starter-catalog';
import { parseBrowserAuthUrl } from '../browser-auth-url';
import type { DiscoveryNetwork } from './discovery-fetch';
import { hostLabel } from './host-label';
import { type ProtocolProbeResult, probeHostedMcpProtocol } from './protocol-probe';
import { evaluateAutomatedUrlSafety } from './url-safety';

const DISCOVERY_TIMEOUT_MS = 10_000;

/**
 * The time is left out here and added to all items at once when the candidate is built.
 */
type Evidence = Omit<McpDiscoveryEvidence, 'checkedAt'>;

interface HostedUrlRequest {
  url: string;
  transport?: 'auto' | RemoteMcpServerConfig['type'];
  timeoutMs?: number;
}

/**
 * The path has to contain `sse` as a whole segment: `/v1/sse` and `/SSE/` give 'sse', while
 * `/sse-docs` gives 'http'. The query parameter must be exactly `sse`.
 */
function guessTransport({ pathname, searchParams }: URL): RemoteMcpServerConfig['type'] {
  return /\/sse(?:\/|$)/i.test(pathname) || searchParams.get('transport') === 'sse' ? 'sse' : 'http';
}

/**
 * Has one case for each kind of probe result and no default, so a new kind needs its own case
 * here.
 */
function evidenceOf(result: ProtocolProbeResult): Evidence {
  switch (result.kind) {
    case 'verified': {
      const { toolCount, tools } = result;
      const message = `initialize + tools/list returned ${toolCount} ${toolCount === 1 ? 'tool' : 'tools'}.`;
      return { kind: 'protocol', label: 'MCP protocol verified', message, toolCount, tools };
    }
    case 'auth_required':
      return { kind: 'auth_required', label: 'Authentication required', message: result.message };
    case 'failed':
      return {
        kind: 'automated_check_failed',
        label: 'Protocol check failed',
        message: `${result.message} (${result.errorClass})`,
      };
  }
}

/** The two ways to find a server to add: the starter catalogue and a pasted URL. */
export class McpDiscoveryService {
  constructor(
    private readonly network: DiscoveryNetwork = {
      fetch,
      // `all: true` returns the full list of a host's addresses, where the default would return
      // just one.
      lookup: (hostname) => lookup(hostname, { all: true }),
    },
  ) {}

  listStarterCandidates(): LocalMcpStarterCandidate[] {
    // Takes `config` off each starter, so callers get the description without the config behind
    // it.
    return LOCAL_MCP_STARTERS.map(({ config: _config, ...candidate }) => candidate);
  }

  /** Throws only for a text that is no web address. A refusal or a failed probe is evidence in the candidate. */
  async resolveHostedUrlCandidate({
    url: text,
    transport = 'auto',
    timeoutMs = DISCOVERY_TIMEOUT_MS,
  }: HostedUrlRequest): Promise<McpHostedUrlCandidate> {
    const url = parseBrowserAuthUrl(text.trim());
    if (!url) throw new Error('Enter a valid HTTP or HTTPS MCP URL.');
    const config: RemoteMcpServerConfig = {
      type: transport === 'auto' ? guessTransport(url) : transport,
      url: url.href,
    };
    // Taken before the checks start and shared by all evidence of this candidate.
    const checkedAt = Date.now();
    const { automatedCheck, evidence } = await this.vet(config, timeoutMs);
    const needsSignIn = automatedCheck === 'auth_required';
    // Set only after the probe, on the same object that goes into the candidate. `configText` is
    // made afterwards and so contains it too.
    if (needsSignIn) config.authType = 'oauth';
    // The id depends on the URL alone: the same address gives the same id, whatever the transport
    // or the outcome of the check.
    return {
      id: `hosted-url:${hashParts(url.href).slice(0, 16)}`,
      label: hostLabel(url),
      transport: config.type,
      url: url.href,
      config,
      configText: JSON.stringify(config, null, 2),
      trustLabels: needsSignIn || automatedCheck === 'verified' ? ['protocol_verified'] : [],
      evidence: evidence.map((item) => ({ ...item, checkedAt })),
      setupRequirements: [
        needsSignIn
          ? 'This hosted MCP may require sign-in after install.'
          : 'No local command is installed. Ostral only writes the reviewed URL config.',
      ],
      automatedCheck,
    };
  }

  private async vet(
    config: RemoteMcpServerConfig,
    timeoutMs: number,
  ): Promise<Pick<McpHostedUrlCandidate, 'automatedCheck'> & { evidence: Evidence[] }> {
    const safety = await evaluateAutomatedUrlSafety(new URL(config.url), this.network);
    const { message } = safety;
    // A refused address ends the check here, before the probe sends a request. The kind of refusal
    // becomes both the check result and part of the evidence kind.
    if (!safety.ok)
      return {
        automatedCheck: safety.check,
        evidence: [{ kind: `automated_check_${safety.check}`, label: safety.label, message }],
      };
    const result = await probeHostedMcpProtocol(config, { ...this.network, timeoutMs });
    // The kind of the probe result doubles as the check result, so the names of the two have to
    // stay in step. The evidence for the address comes before that for the protocol.
    return {
      automatedCheck: result.kind,
      evidence: [{ kind: 'url_safety', label: 'Public HTTPS URL', message }, evidenceOf(result)],
    };
  }
}
