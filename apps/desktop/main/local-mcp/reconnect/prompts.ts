/*
 * Builds the opening messages for two kinds of repair session: one for a failing server and one
 * for a missing credential. Both list where the entry lives and show a preview of its
 * configuration, and both carry the secrets rule. Free text from the entry or its server passes
 * through `safePromptLine`, which redacts it and limits its length; fixed values such as the scope
 * and transport go in as they are.
 */
import type {
  LocalMcpCredentialHelpParams,
  LocalMcpServerEntry,
  LocalMcpServerStatus,
} from '@ostral/core/local-mcp/server-records';
import { onOneLine } from '@ostral/core/text/quoted-text';
import { redactMcpConfig } from '@ostral/shared/local-mcp/secrets/redact-config';
import { redactPromptText } from '@ostral/shared/local-mcp/secrets/redact-text';
import { recoveryLines, SECRETS_RULE } from './recovery-lines';

const MAX_DIAGNOSTIC_TEXT_LENGTH = 1200;
const MAX_CONFIG_PREVIEW_LENGTH = 6000;
const MAX_NAME_LENGTH = 200;
const MAX_PATH_LENGTH = 600;

export interface ReconnectRequest {
  workspaceId: string;
  server: LocalMcpServerEntry;
  status: LocalMcpServerStatus;
}

function safePromptLine(text: string, maxLength = MAX_DIAGNOSTIC_TEXT_LENGTH): string {
  // Redaction comes before the cut, since a secret cut in half might no longer be recognised. The
  // marker is added on top of the limit: 1300 characters become 1200, a line break and
  // `[truncated]`.
  const redacted = redactPromptText(text);
  return redacted.length > maxLength ? `${redacted.slice(0, maxLength)}\n[truncated]` : redacted;
}

const safeName = (text: string) => safePromptLine(text, MAX_NAME_LENGTH);

function formatDiagnostic({ diagnostic }: LocalMcpServerStatus): string[] {
  if (!diagnostic) return ['No diagnostic context available.'];
  // The server wrote most of this.
  const line = (label: string, value?: string) => (value ? [label + onOneLine(safePromptLine(value))] : []);
  // An absent or empty value yields no line at all, so a diagnostic with only a message gives one
  // line. Folding to one line comes after the cut, which adds a line break of its own.
  return [
    ...line('', diagnostic.message),
    ...line('Detail: ', diagnostic.detail),
    ...line('Error class: ', diagnostic.errorClass),
    ...line('Auth destination: ', diagnostic.authUrl?.url),
  ];
}

function placeLines({ scope, path, transport }: LocalMcpServerEntry): string[] {
  return [
    `- Scope: ${scope}`,
    `- Config path: ${safePromptLine(path, MAX_PATH_LENGTH)}`,
    `- Transport: ${transport}`,
  ];
}

/** The entry came back from a page, so it is redacted once more. */
function formatRedactedConfigPreview({ redactedConfig }: LocalMcpServerEntry): string[] {
  // The configuration is redacted by its structure first and as text afterwards. A preview beyond
  // 6000 characters is cut and is then no longer complete JSON.
  const preview = safePromptLine(
    JSON.stringify(redactMcpConfig(redactedConfig), null, 2),
    MAX_CONFIG_PREVIEW_LENGTH,
  );
  // The closing fence is added after the cut, so even a truncated preview stays closed off from
  // the instructions that follow.
  return ['- Redacted config preview:', '```json', preview, '```'];
}

/**
 * `checkedAt` must make a valid date, as `toISOString` throws otherwise. A tool count of 0 is
 * shown as 0; only a missing one reads "Unavailable". The closing advice comes from
 * `recoveryLines`, which chooses it by the reason or kind of the failure.
 */
export function buildLocalMcpReconnectPrompt({ workspaceId, server, status }: ReconnectRequest): string {
  return [
    `Reconnect the \`${safeName(server.key)}\` Custom MCP for this workspace.`,
    '',
    'Redacted status context:',
    `- Workspace: ${safeName(workspaceId)}`,
    `- Server key: ${safeName(server.key)}`,
    ...placeLines(server),
    `- Status: ${status.status}`,
    `- Checked at: ${new Date(status.checkedAt).toISOString()}`,
    `- Tool count: ${status.toolCount ?? 'Unavailable'}`,
    `- Config fingerprint: ${safeName(server.configFingerprint)}`,
    '- Diagnostic:',
    ...formatDiagnostic(status),
    ...formatRedactedConfigPreview(server),
    '',
    ...recoveryLines(status),
  ].join('\n');
}

/**
 * There is no status here, so the goal is carried by the slot. It is named in the request and
 * again in the context, because the secret must end up in exactly that one.
 */
export function buildLocalMcpCredentialHelpPrompt({
  workspaceId,
  server,
  slot,
}: LocalMcpCredentialHelpParams): string {
  return [
    `Help me get the \`${safeName(slot)}\` credential for the \`${safeName(server.key)}\` Custom MCP and finish setting up the connection.`,
    '',
    'Redacted setup context:',
    `- Workspace: ${safeName(workspaceId)}`,
    `- Server key: ${safeName(server.key)}`,
    `- Missing credential slot: ${safeName(slot)}`,
    ...placeLines(server),
    `- Config fingerprint: ${safeName(server.configFingerprint)}`,
    ...formatRedactedConfigPreview(server),
    '',
    "Use the browser tools and local shell commands on your own initiative where they help find the provider's page, command-line tool, documentation or local app settings needed to create the credential.",
    `${SECRETS_RULE} When the secret is ready, send me back to this server's page in Settings to enter it for exactly this slot.`,
    'Keep your first reply short, state the next concrete action, then start working.',
  ].join('\n');
}
