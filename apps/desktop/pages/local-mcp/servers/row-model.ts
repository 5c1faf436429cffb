import {
  hasLocalMcpReconnectContext,
  isActionableLocalMcpReconnectStatus,
} from '@ostral/core/local-mcp/reconnect-gates';
import type { LocalMcpServerEntry, LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';
import { type CheckState, deriveLocalMcpRowStatus, isAccountBased } from './row-status';

export const SERVER_GROUPS = ['Needs attention', 'Active', 'Not in use'] as const;

export type ServerRow = ReturnType<typeof describeServer>;

function allowsReconnect(status: LocalMcpServerStatus): boolean {
  return isActionableLocalMcpReconnectStatus(status) && hasLocalMcpReconnectContext(status);
}

/** The slot that a refused sign-in is about: the one it names, else one that is still empty, else the only one. */
function findSlotToAdd({ credentialSlots = [] }: LocalMcpServerEntry, status?: LocalMcpServerStatus) {
  if (status?.status !== 'needs_auth') return undefined;
  const slot =
    credentialSlots.find(({ location }) => location === status.diagnostic?.detail) ??
    credentialSlots.find(({ state }) => state === 'placeholder') ??
    (credentialSlots.length === 1 ? credentialSlots[0] : undefined);
  return slot?.location;
}

/** By the last real status, so that a row stays in its place while it is checked again. */
function groupOf(server: LocalMcpServerEntry, status?: LocalMcpServerStatus): (typeof SERVER_GROUPS)[number] {
  if (!server.effective) return 'Not in use';
  return !status || ['connected', 'unchecked', 'checking'].includes(status.status)
    ? 'Active'
    : 'Needs attention';
}

/** Everything that a server's row and its detail show and offer. */
export function describeServer(server: LocalMcpServerEntry, state: CheckState) {
  const { rawStatus, checking } = state;
  const displayed = deriveLocalMcpRowStatus(server, state);
  const slots = server.credentialSlots ?? [];
  const offersAccountConnection =
    server.effective && isAccountBased(server, displayed) && displayed.status === 'needs_auth';
  return {
    server,
    rawStatus,
    displayed,
    checking,
    group: groupOf(server, rawStatus),
    hasRealResult: displayed.status !== 'unchecked' && displayed.status !== 'checking',
    offersAccountConnection,
    canRepair: !offersAccountConnection && !checking && rawStatus !== undefined && allowsReconnect(rawStatus),
    slotToAdd: findSlotToAdd(server, rawStatus),
    slotToStore: (slots.find((slot) => slot.state === 'placeholder') ?? slots[0])?.location,
    hasPlaintextCredentials: slots.some((slot) => slot.state === 'legacy_plaintext'),
    /** Undefined until the tools have been listed: the status of a tool call names only that tool. */
    editTools:
      displayed.toolCount === undefined
        ? undefined
        : displayed.tools?.filter(({ classification }) => classification !== 'read'),
  };
}
