/*
 * Takes a turn from its start to the point where it can be dispatched. Notes and model routing
 * begin before the first wait, then the folders, the agent, the routing decision and the servers
 * are awaited one after the other, since each step uses what the one before has settled. The
 * turn's lifecycle is shared with whatever may stop or replace the turn meanwhile, so it is asked
 * again after these waits. An error is not caught here: it rejects to `runTurn`, which fails the
 * turn with it.
 */
import type { OstralContextBlock } from '@ostral/core/agent/context-block';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { resolveSessionConnection } from '@ostral/shared/agent/backend-factory';
import { getCodeModeEnabled } from '@ostral/shared/config/feature-gates';
import { isFolderThere } from '@ostral/shared/files/folder-reach';
import { expandPath } from '@ostral/shared/paths/portable-path';
import {
  localClaudeSdkRuntimeBindingFromSession,
  runtimeTraceAttributes,
} from '../../session-runtime/local/runtime-binding';
import { findFoldersOf } from '../../session-runtime/local/sdk-cwd-integrity';
import type { SessionRuntimeAgent } from '../../session-runtime/session-runtime-agent';
import { rebuildAndSwapServers } from '../connections/integration-changes';
import { noteFolder } from '../metadata/note-folder';
import {
  applySessionTurnModelRouting,
  type SessionTurnModelRouting,
  startSessionTurnModelRouting,
} from '../routing/turn-routing';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { syncDesktopSessionRegistryForSessionInstance } from './backend-registrations';
import { dropAgentOfFormerFolder } from './drop-agent';
import { startNotes } from './notes/start-notes';
import { getOrCreateAgent } from './session-agent';
import type { SessionRuntimeSourceSnapshot } from './source-snapshot';
import { emitOstralNotice } from './transcript-rows';
import type { SessionTurnLifecycleController } from './turn-lifecycle';
import type { SessionTurnRequest } from './turn-request';
import { resolveUnattendedCatalogDecline } from './unattended-gate';
import { updateUserEntryOstralPresentation } from './user-entries';

/**
 * What `runTurn` hands over once the session counts as running. The lifecycle belongs to this one
 * turn, while the session outlives it.
 */
export interface StartedTurn {
  request: SessionTurnRequest;
  lifecycle: SessionTurnLifecycleController;
  forceCredentialRefresh: boolean;
  /** The agent was still at work on the turn before. */
  replacesTurn: boolean;
}

/**
 * What `dispatchTurn` needs on top of the started turn. `sessionRegistered` is passed on as a
 * promise, because preparing does not wait for it.
 */
export interface PreparedTurn extends StartedTurn {
  agent: SessionRuntimeAgent;
  servers: SessionRuntimeSourceSnapshot;
  codeModeEnabled: boolean;
  /** Settles once the backend knows the session, or has failed to take it in. */
  sessionRegistered: Promise<void>;
  /**
   * Empty for a request that takes no context.
   */
  contextBlocks: OstralContextBlock[];
  /** Called once the agent has them. */
  onTold?(): void;
}

function startRouting(
  { services, log }: SessionContext,
  session: SessionInstance,
  request: SessionTurnRequest,
  modelContextBlockCount: number,
): SessionTurnModelRouting {
  // Nothing is awaited here, so the decision can be under way while the agent is readied. An empty
  // `runtimeText` falls back to the message because of `||`, and a connection that cannot be
  // resolved is passed as undefined.
  return startSessionTurnModelRouting(
    session,
    {
      connection:
        resolveSessionConnection(getSelectedSessionConnectionSlug(session.connectionBinding)) ?? undefined,
      backendFetch: services.backendFetch,
      userText: request.runtimeText || request.message,
      attachmentCount: request.attachments?.length ?? 0,
      modelContextBlockCount,
      isSlashInvocation: request.isSlashInvocation,
    },
    log,
  );
}

function reportServers(
  context: SessionContext,
  session: SessionInstance,
  { additional, merged }: SessionRuntimeSourceSnapshot,
): void {
  // Only the names go into the log, not the settings of the servers. Without any server there is
  // no line, but the two checks below still run.
  const keys = Object.keys(merged);
  if (keys.length > 0) {
    const [user, managed, builtIn] = [
      additional.userServers,
      additional.managedServers,
      additional.builtInServers,
    ].map((servers) => Object.keys(servers).length);
    context.log.info(
      `Applied ${user} user + ${managed} managed + ${builtIn} built-in MCP servers to session ${session.id} [keys: ${keys.join(', ')}]`,
    );
  }
  const { chromeError } = additional.builtInMeta;
  if (chromeError && !session.chromeErrorWarned) {
    // The flag lives on the session, so a browser that stays unavailable adds one row and not one
    // for each turn.
    session.chromeErrorWarned = true;
    emitOstralNotice(context, session, {
      level: 'warning',
      message: `Chrome browser tools unavailable: ${chromeError}`,
    });
  }
  if (Object.keys(additional.skippedUserServerEntries).length > 0)
    context.services.broadcastInvalidation('localMcpConfig');
}

/** Without a chosen folder, a chat works in its own. */
const folderOf = (session: SessionInstance) =>
  session.workingDirectory ?? localClaudeSdkRuntimeBindingFromSession(session).sdkCwd;

/** A chat that has not begun yet fails instead, and says so itself. */
function reportLostFolder(
  context: SessionContext,
  session: SessionInstance,
  folder: string,
  { hasUserRow }: SessionTurnRequest,
): void {
  // The notice says that the agent works without the folder, which cannot hold for the one that
  // the binding names as its own working directory.
  if (localClaudeSdkRuntimeBindingFromSession(session).sdkCwd === folder) return;
  // Below a draft that has just gone out, that would read as though it had not.
  const whatNext = hasUserRow ? ' Then send your message again.' : '';
  emitOstralNotice(context, session, {
    level: 'warning',
    message: `The folder "${folder}" cannot be reached, so the agent works without it. If it was moved or renamed, choose it again. If it is on another disk or on a server, connect that.${whatNext}`,
  });
}

/** Readies the agent, its model and its servers. Gives nothing when the turn was stopped, replaced or declined. */
export async function prepareTurn(
  context: SessionContext,
  session: SessionInstance,
  turn: StartedTurn,
): Promise<PreparedTurn | undefined> {
  const { request, lifecycle, forceCredentialRefresh } = turn;
  const { turnId, telemetry } = request;
  // Stays undefined for a request without context, which is why each later use allows for that.
  // Routing needs the number of blocks known so far, so the notes have to start first.
  const notes = request.takesContext ? startNotes(context, session, request) : undefined;
  const routing = startRouting(context, session, request, notes?.knownBlockCount ?? 0);
  // Runs alongside the steps below and is handed on unsettled.
  const sessionRegistered = syncDesktopSessionRegistryForSessionInstance(context, session);

  await findFoldersOf(session);
  await noteFolder(context, session);
  // A newer message or a stop can settle the turn during any wait. Going on would change the
  // session's agent on behalf of a turn that is over.
  if (lifecycle.isSettled) return undefined;
  // An agent that is still at work on the turn before is kept here, whatever its folder.
  if (!turn.replacesTurn) dropAgentOfFormerFolder(session);
  const folder = folderOf(session);
  // The expanded path serves only this check. The comparison further down and the notice use the
  // folder as the session holds it.
  const isFolderGone = folder && !isFolderThere(expandPath(folder));
  const agent = await getOrCreateAgent(context, session, { forceCredentialRefresh, turnId });
  if (lifecycle.isSettled) return undefined;
  lifecycle.span.mark('agent.ready');
  telemetry?.recordTurnPhase('agent_ready', runtimeTraceAttributes(session));

  const decision = await routing.decisionPromise;
  if (lifecycle.isSettled) return undefined;
  const { presentation, telemetryAttributes } = applySessionTurnModelRouting(
    session,
    agent,
    routing,
    decision,
  );
  // A wake has no row of the user on which the chosen model could be shown.
  if (presentation && request.hasUserRow)
    updateUserEntryOstralPresentation(context, session, turnId, { modelRouting: presentation });
  lifecycle.span.mark('model.routing');
  telemetry?.recordTurnPhase('model_routing_selected', telemetryAttributes);

  // Read once, so that the servers, the notes and the dispatch go by the same value even if the
  // setting changes during the waits.
  const codeModeEnabled = getCodeModeEnabled();
  const servers = await rebuildAndSwapServers(context, session, agent, request, codeModeEnabled);
  if (lifecycle.isSettled) return undefined;
  // Comes after the check above, so a turn that was stopped meanwhile leaves no notice about its
  // servers.
  reportServers(context, session, servers);
  lifecycle.span.mark('servers.applied');
  telemetry?.recordTurnPhase('servers_applied', servers.telemetryAttributes);

  // The chat's own folder may only have moved with all others, and is then found by now.
  const lostFolder = isFolderGone && folderOf(session) === folder ? folder : undefined;
  if (lostFolder && notes) reportLostFolder(context, session, lostFolder, request);
  // A wake is not repeated, so what it has to tell would be lost.
  const decline = request.hasUserRow
    ? resolveUnattendedCatalogDecline(request, servers.additional)
    : undefined;
  // This can be decided only now, as it depends on the servers just applied. The reason and the
  // notice are in place before the lifecycle ends the turn, and the caller then sees the same
  // undefined as for a stopped turn.
  if (decline) {
    request.blockedReason = decline.notice.message;
    emitOstralNotice(context, session, decline.notice);
    await lifecycle.decline(decline.gate, decline.telemetry);
    return undefined;
  }
  // Comes last because the notes also report on the servers and on a lost folder, which are not
  // known earlier.
  const told = await notes?.finish({ servers, codeModeEnabled, lostFolder });
  // The order counts: `told` overrides the empty list with its own blocks, and spreading undefined
  // leaves the list as it is.
  return { ...turn, agent, servers, codeModeEnabled, sessionRegistered, contextBlocks: [], ...told };
}
