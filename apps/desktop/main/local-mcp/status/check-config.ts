import { classifyLocalMcpTool, type ListedMcpTool } from '@ostral/core/local-mcp/classify-tool';
import type { McpServerConfig, StdioMcpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import type { LocalMcpStatusDiagnostic, LocalMcpToolSnapshot } from '@ostral/core/local-mcp/server-records';
import {
  findPlaceholderSecretReferences,
  listPlaceholderValues,
} from '@ostral/shared/local-mcp/secrets/placeholders';
import { redactDiagnosticText } from '@ostral/shared/local-mcp/secrets/redact-text';
import { findInvalidProperties } from '@ostral/shared/mcp/invalid-properties';
import type { Finding } from './check-target';
import { classifyErrorStatus } from './classify-failure';
import { type ListToolsOptions, listToolsForConfig } from './list-tools';

/** For each step. A slow computer can take more than ten seconds to start a program. */
export const DEFAULT_CHECK_TIMEOUT_MS = 30_000;
const MAX_TOOL_DESCRIPTION_CHARS = 180;

export type ReportedTool = ListedMcpTool & LocalMcpToolSnapshot;

export function snapshotTool(tool: ReportedTool): LocalMcpToolSnapshot {
  const { classification, evidence } = tool.classification
    ? { classification: tool.classification, evidence: tool.classificationEvidence }
    : classifyLocalMcpTool(tool);
  const description = tool.description?.replace(/\s+/g, ' ').trim().slice(0, MAX_TOOL_DESCRIPTION_CHARS);
  return {
    name: tool.name,
    ...(description && { description }),
    classification,
    classificationEvidence: evidence,
  };
}

/** Takes out the entry's own secrets, those that its placeholders stand for, and those in the store. */
export function redactDiagnostic(
  finding: Finding,
  stored: McpServerConfig,
  storedSecrets: readonly string[],
): Finding {
  if (!finding.diagnostic) return finding;
  const secrets = [...storedSecrets, ...listPlaceholderValues(stored)];
  const redact = (text: string) => redactDiagnosticText(text, stored, secrets);
  const { message, detail, errorClass, ...rest } = finding.diagnostic;
  const diagnostic: LocalMcpStatusDiagnostic = {
    message: redact(message),
    ...(detail && { detail: redact(detail) }),
    ...(errorClass && { errorClass: redact(errorClass) }),
    ...rest,
  };
  return { ...finding, diagnostic };
}

/** Checks a server. `resolved` is the `stored` entry with its credentials filled in. Redact what it gives. */
export async function checkConfig(
  stored: McpServerConfig,
  resolved: McpServerConfig,
  options: ListToolsOptions,
): Promise<Finding> {
  const [unset] = findPlaceholderSecretReferences(stored);
  if (unset) {
    const { envName, location } = unset;
    return {
      status: 'needs_auth',
      diagnostic: { message: `Missing ${envName}`, reason: 'credential_missing', detail: location },
    };
  }
  const listing = await listToolsForConfig(resolved, options);
  if (!listing.ok) return classifyErrorStatus(listing.error, resolved, listing.stderr);
  const refusedTools = listing.tools
    .filter(({ inputSchema }) => findInvalidProperties(inputSchema).length > 0)
    .map(({ name }) => name);
  const listed = {
    toolCount: listing.tools.length,
    tools: listing.tools.map(snapshotTool),
    ...(refusedTools.length > 0 && { refusedTools }),
  };
  if (listed.toolCount > 0) return { status: 'connected', ...listed };
  return {
    status: 'degraded',
    ...listed,
    diagnostic: { message: listing.stderr || 'Server returned no tools.', reason: 'empty_tools' },
  };
}

/** Tries an entry that is not stored yet, so nothing comes from the credential store and nothing is cached. */
export async function probeLocalMcpConfig(
  config: StdioMcpServerConfig,
  typedEnv: Record<string, string>,
): Promise<Finding & { ok: boolean }> {
  // A typed value is meant as it stands, even where it looks like a placeholder.
  const resolved = { ...config, env: { ...config.env, ...typedEnv } };
  const finding = redactDiagnostic(
    await checkConfig(config, resolved, { timeoutMs: DEFAULT_CHECK_TIMEOUT_MS }),
    config,
    Object.values(typedEnv),
  );
  return { ok: finding.status === 'connected', ...finding };
}
