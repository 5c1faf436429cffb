import type { LocalMcpServerEntry, LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';
import { countOf } from '@ostral/core/text/count-of';
import type { PillColor } from '../../ui/color-pill';

type StatusKind = LocalMcpServerStatus['status'];

/** A server's real status, or a stand-in that has only a kind and a message. */
export type DisplayedStatus = Pick<LocalMcpServerStatus, 'status'> & Partial<LocalMcpServerStatus>;

export interface CheckState {
  rawStatus: LocalMcpServerStatus | undefined;
  checking: boolean;
  /** An earlier configuration of this server was checked. */
  stale: boolean;
}

/**
 * The tone does more than colour the pill: `localMcpStatusHint` gives its general advice only for
 * warning and destructive, so a changed tone can add or remove a hint.
 */
const BADGES: Record<StatusKind, [label: string, tone: PillColor]> = {
  checking: ['Checking', 'accent'],
  connected: ['Connected', 'success'],
  needs_auth: ['Needs setup', 'warning'],
  missing_dependency: ['Missing dependency', 'warning'],
  start_failed: ['Start failed', 'destructive'],
  unavailable: ['Unavailable', 'destructive'],
  degraded: ['Degraded', 'destructive'],
  parse_error: ['Parse error', 'destructive'],
  config_error: ['Config error', 'destructive'],
  disabled: ['Disabled', 'default'],
  overridden: ['Overridden', 'default'],
  unchecked: ['Unchecked', 'default'],
};

/** By its entry, or by the sign-in that it asked for when it was checked. */
export function isAccountBased(
  { transport, redactedConfig, credentialSlots = [] }: LocalMcpServerEntry,
  { diagnostic }: DisplayedStatus,
): boolean {
  // The order counts. A local command is never account based, whatever its diagnostic says, and a
  // set `authType` decides alone, so that the guess from the last check serves only entries that
  // say nothing of sign-in.
  if (transport === 'stdio') return false;
  if (redactedConfig.authType !== undefined) return redactedConfig.authType === 'oauth';
  if (credentialSlots.length > 0) return false;
  // `URL.parse` gives null for text that is no full address, where `new URL` would throw. An
  // address with `response_type=code` in its query counts as an account sign-in.
  const signIn = URL.parse(diagnostic?.authUrl?.url ?? '');
  return diagnostic?.reason === 'credential_expired' || signIn?.searchParams.get('response_type') === 'code';
}

const needsAccount = (displayed: DisplayedStatus, server: LocalMcpServerEntry) =>
  displayed.status === 'needs_auth' && isAccountBased(server, displayed);

const standIn = (status: StatusKind, message: string): DisplayedStatus => ({
  status,
  diagnostic: { message },
});

export function deriveLocalMcpRowStatus(
  { effectiveState }: LocalMcpServerEntry,
  { rawStatus, checking, stale }: CheckState,
): DisplayedStatus {
  // A running check hides the earlier result, and a real result goes before the entry's own state:
  // a disabled server that has a status shows that status.
  if (checking) return standIn('checking', 'Checking connection and tool list.');
  if (rawStatus) return rawStatus;
  if (effectiveState === 'disabled') return standIn('disabled', 'Local connections are off');
  if (effectiveState === 'overridden') return standIn('overridden', 'Workspace config wins');
  return standIn('unchecked', stale ? 'Config changed since last check.' : 'Not checked yet.');
}

export function localMcpStatusLabel(displayed: DisplayedStatus, server: LocalMcpServerEntry): string {
  return needsAccount(displayed, server) ? 'Needs account' : BADGES[displayed.status][0];
}

export function localMcpStatusTone({ status }: DisplayedStatus): PillColor {
  return BADGES[status][1];
}

export function localMcpStatusMessage(displayed: DisplayedStatus, server: LocalMcpServerEntry): string {
  const { status, toolCount, refusedTools = [], diagnostic } = displayed;
  // With a `toolCount` of 5 and two refused tools the row counts 3. A count of 0 still lands here,
  // since only undefined is left out.
  if (status === 'connected' && toolCount !== undefined)
    return `${countOf(toolCount - refusedTools.length, 'tool')} available`;
  if (diagnostic?.message) return diagnostic.message;
  if (status === 'connected') return 'Protocol connected';
  return needsAccount(displayed, server)
    ? 'Connect account to use this connection.'
    : localMcpStatusLabel(displayed, server);
}

export function localMcpStatusHint(displayed: DisplayedStatus): string | undefined {
  const tone = localMcpStatusTone(displayed);
  // Must come before the test of the tone: connected has the tone success, for which the next test
  // returns no hint.
  if (displayed.status === 'connected' && displayed.refusedTools?.length)
    return `Agents do not get ${displayed.refusedTools.join(', ')}: the model provider refuses the names of their parameters.`;
  if (tone !== 'warning' && tone !== 'destructive') return undefined;
  return displayed.diagnostic?.reason === 'timeout'
    ? 'A first start can be slow while packages download. Check again in a moment.'
    : 'Agents run without this connection until it works.';
}
