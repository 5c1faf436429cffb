import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { quoteName } from '@ostral/core/text/quoted-text';
import { resolveSessionConnection } from '@ostral/shared/agent/backend-factory';
import { getCodeModeEnabled } from '@ostral/shared/config/feature-gates';
import { isFolderThere } from '@ostral/shared/files/folder-reach';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import {
  localClaudeSdkRuntimeBindingFromSession,
  runtimeTraceAttributes,
} from '../../session-runtime/local/runtime-binding';
import { findFoldersOf } from '../../session-runtime/local/sdk-cwd-integrity';
import { mayUseSource } from '../../session-runtime/mcp/filter-servers';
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
import { describeChangedCards, describeEndedCards } from './changed-cards';
import { describeChangedFiles } from './changed-files';
import { describeChangedRecords, type News } from './changed-records';
import { describeWait } from './describe-wait';
import { dropAgentOfFormerFolder } from './drop-agent';
import { getOrCreateAgent } from './session-agent';
import type { SessionRuntimeSourceSnapshot } from './source-snapshot';
import { emitOstralNotice } from './transcript-rows';
import type { SessionTurnLifecycleController } from './turn-lifecycle';
import type { SessionTurnRequest } from './turn-request';
import { resolveUnattendedCatalogDecline } from './unattended-gate';
import { updateUserEntryOstralPresentation } from './user-entries';

const TASK_WAIT_MS = 2000;

export interface StartedTurn {
  request: SessionTurnRequest;
  lifecycle: SessionTurnLifecycleController;
  /** The caller's blocks, and then the events that the agent has not been told of. */
  contextBlocks: OstralContextBlock[];
  /** The rows of those events. */
  eventUuids: string[];
  forceCredentialRefresh: boolean;
  /** The agent was still at work on the turn before. */
  replacesTurn: boolean;
}

export interface PreparedTurn extends StartedTurn {
  agent: SessionRuntimeAgent;
  servers: SessionRuntimeSourceSnapshot;
  codeModeEnabled: boolean;
  /** Settles once the backend knows the session, or has failed to take it in. */
  sessionRegistered: Promise<void>;
  /** Called when the agent has its context. */
  onTold?(): void;
}

function startRouting(
  { services, log }: SessionContext,
  session: SessionInstance,
  { request, contextBlocks }: StartedTurn,
): SessionTurnModelRouting {
  return startSessionTurnModelRouting(
    session,
    {
      connection:
        resolveSessionConnection(getSelectedSessionConnectionSlug(session.connectionBinding)) ?? undefined,
      backendFetch: services.backendFetch,
      userText: request.runtimeText || request.message,
      attachmentCount: request.attachments?.length ?? 0,
      modelContextBlockCount: contextBlocks.length,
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
    session.chromeErrorWarned = true;
    emitOstralNotice(context, session, {
      level: 'warning',
      message: `Chrome browser tools unavailable: ${chromeError}`,
    });
  }
  if (Object.keys(additional.skippedUserServerEntries).length > 0)
    context.services.broadcastInvalidation('localMcpConfig');
}

/** Without it, the agent would tell a user who asks for such a server that there is none. */
function describeMissingServers(
  session: SessionInstance,
  { additional, merged }: SessionRuntimeSourceSnapshot,
): OstralContextBlock[] {
  const { userServersInUse, skippedUserServerEntries, localMcpEditPolicySkippedServers } = additional;
  const listMissing = (keys: string[]) =>
    keys
      .filter((key) => !(key in merged) && mayUseSource(session, key))
      .map(quoteName)
      .join(', ');
  const inUse = listMissing(userServersInUse);
  const failed = listMissing(
    [...Object.keys(skippedUserServerEntries), ...localMcpEditPolicySkippedServers].filter(
      (key) => !userServersInUse.includes(key),
    ),
  );
  const blocks: OstralContextBlock[] = [];
  if (inUse) {
    const text = `You do not have these MCP servers of the user for this message, because another chat is using them and each works in one chat at a time: ${inUse}. If the request needs one, tell the user so. It comes back once the other chat has finished, or for one with a browser of its own an hour later.`;
    blocks.push(createOstralContextBlock('servers_in_use', text));
  }
  if (failed) {
    const text = `You do not have these MCP servers of the user for this message, because they did not start or want a sign-in: ${failed}. If the request needs one, tell the user so, and that Settings, under Local MCPs, says what is wrong. It comes back with the next message after that is mended.`;
    blocks.push(createOstralContextBlock('servers_unavailable', text));
  }
  return blocks;
}

/** Without it, the agent would take the user's apps for missing, and offer to connect them. */
function describeLostApps({ additional }: SessionRuntimeSourceSnapshot): OstralContextBlock[] {
  const { managedCatalogStatus: status, managedCatalogLoadFailure: failure } = additional;
  if (status !== 'load_failed' && status !== 'refresh_failed') return [];
  const remedy =
    failure === 'permanent'
      ? 'that Connected Apps, in the sidebar, says what is wrong'
      : 'that it may work again in a few minutes';
  const text = `The apps that the user has connected could not be loaded for this message, so their tools are missing. If the request needs one, tell the user so, and ${remedy}. Do not offer to connect it: it may well be connected.`;
  return [createOstralContextBlock('apps_unavailable', text)];
}

/** The agent would take what it got for all there was. */
function describeMissingFiles({ options: { missingFiles = [] } }: SessionTurnRequest): OstralContextBlock[] {
  if (missingFiles.length === 0) return [];
  const text = `The user chose more files for this message than you have. These could not be attached: ${missingFiles.map(quoteName).join(', ')}. Tell the user so where it matters.`;
  return [createOstralContextBlock('missing_files', text)];
}

/** The composer offers those of the workspace's default folder, and the agent would make up what it is only told by name. */
function describeLostWorkflows({ lostWorkflows = [] }: SessionTurnRequest): OstralContextBlock[] {
  if (lostWorkflows.length === 0) return [];
  const names = lostWorkflows.map((slug) => `"/${slug}"`).join(', ');
  const text = `The user has picked a workflow that this chat does not have: ${names}. It may belong to another folder, or have been deleted. Tell them so first, and do nothing in its place that they would take for it.`;
  return [createOstralContextBlock('workflows_missing', text)];
}

/** Without a chosen folder, a chat works in its own. */
const folderOf = (session: SessionInstance) =>
  session.workingDirectory ?? localClaudeSdkRuntimeBindingFromSession(session).sdkCwd;

/** The agent would take it for empty, and make it anew with the first file that it writes there. */
function describeLostFolder(
  { workspace, id }: SessionInstance,
  workingDirectory: string,
): OstralContextBlock[] {
  const text = `The folder ${quoteName(workingDirectory)}, in which this chat works, was gone when this message came. The user may have moved or renamed it, or its disk may not be connected: tell them so, and ask where it is. Do not make it or its files anew. New files go into ${quoteName(getSessionPath(workspace.rootPath, id))} until a message comes without this note: then the folder is there again, or the user has chosen another.`;
  return [createOstralContextBlock('folder_missing', text)];
}

/** A chat that has not begun yet fails instead, and says so itself. */
function reportLostFolder(
  context: SessionContext,
  session: SessionInstance,
  folder: string,
  { hasUserRow }: SessionTurnRequest,
): void {
  if (localClaudeSdkRuntimeBindingFromSession(session).sdkCwd === folder) return;
  // Below a draft that has just gone out, that would read as though it had not.
  const whatNext = hasUserRow ? ' Then send your message again.' : '';
  emitOstralNotice(context, session, {
    level: 'warning',
    message: `The folder "${folder}" cannot be reached, so the agent works without it. If it was moved or renamed, choose it again. If it is on another disk or on a server, connect that.${whatNext}`,
  });
}

/** The user may have renamed or moved the task since. No message waits for a backend that is silent. */
async function describeCurrentTask(
  { services, log }: SessionContext,
  session: SessionInstance,
  { contextBlocks }: StartedTurn,
): Promise<News | undefined> {
  const { workspace, todoTaskId } = session;
  if (!todoTaskId || !services.describeTask) return undefined;
  const description = services.describeTask(workspace.id, todoTaskId).catch((error: unknown) => {
    log.warn(`Failed to describe task ${todoTaskId}:`, error);
    return undefined;
  });
  const task = await withDeadline(description, TASK_WAIT_MS);
  if (!task) return undefined;
  const { text, notes } = task;
  // The start of the work, and of a follow-up, brings them along.
  const isKnown = notes === session.knownTaskNotes || contextBlocks.some(({ kind }) => kind === 'task_start');
  const news = notes && !isKnown ? ` The same holds for its notes:\n${notes}` : '';
  return {
    contextBlocks: [createOstralContextBlock('current_task', text + news)],
    onTold() {
      session.knownTaskNotes = notes;
    },
  };
}

/** Readies the agent, its model and its servers. Gives nothing when the turn was stopped, replaced or declined. */
export async function prepareTurn(
  context: SessionContext,
  session: SessionInstance,
  turn: StartedTurn,
): Promise<PreparedTurn | undefined> {
  const { request, lifecycle, forceCredentialRefresh } = turn;
  const { turnId, telemetry } = request;
  const routing = startRouting(context, session, turn);
  const sessionRegistered = syncDesktopSessionRegistryForSessionInstance(context, session);
  const findingTask = request.takesContext ? describeCurrentTask(context, session, turn) : undefined;
  const findingEndedCards = request.takesContext ? describeEndedCards(context, session) : undefined;
  const findingRecords = request.takesContext ? describeChangedRecords(context, session) : undefined;

  await findFoldersOf(session);
  await noteFolder(context, session);
  if (lifecycle.isSettled) return undefined;
  if (!turn.replacesTurn) dropAgentOfFormerFolder(session);
  const folder = folderOf(session);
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
  if (presentation && request.hasUserRow)
    updateUserEntryOstralPresentation(context, session, turnId, { modelRouting: presentation });
  lifecycle.span.mark('model.routing');
  telemetry?.recordTurnPhase('model_routing_selected', telemetryAttributes);

  const codeModeEnabled = getCodeModeEnabled();
  const servers = await rebuildAndSwapServers(context, session, agent, request, codeModeEnabled);
  if (lifecycle.isSettled) return undefined;
  reportServers(context, session, servers);
  lifecycle.span.mark('servers.applied');
  telemetry?.recordTurnPhase('servers_applied', servers.telemetryAttributes);

  // A wake is not repeated, so what it has to tell would be lost.
  const decline = request.hasUserRow
    ? resolveUnattendedCatalogDecline(request, servers.additional)
    : undefined;
  const missingServers =
    request.takesContext && !codeModeEnabled
      ? [...describeMissingServers(session, servers), ...describeLostApps(servers)]
      : [];
  // The chat's own folder may only have moved with all others, and is then found by now.
  const isFolderLost = request.takesContext && isFolderGone && folderOf(session) === folder;
  const lostFolder = isFolderLost ? describeLostFolder(session, folder) : [];
  if (isFolderLost) reportLostFolder(context, session, folder, request);
  const changedFiles = request.takesContext ? await describeChangedFiles(context, session) : undefined;
  const changedRecords = await findingRecords;
  const currentTask = await findingTask;
  const formerFolder = request.writtenIn === session.workingDirectory ? undefined : request.writtenIn;
  const endedCards = await findingEndedCards;
  const changedCards = request.takesContext ? describeChangedCards(context, session) : [];
  const contextBlocks = [
    ...turn.contextBlocks,
    ...(currentTask?.contextBlocks ?? []),
    ...lostFolder,
    ...(changedFiles?.contextBlocks ?? []),
    ...(request.takesContext ? [...describeMissingFiles(request), ...describeLostWorkflows(request)] : []),
    ...(request.takesContext && request.writtenAt ? [describeWait(request.writtenAt, formerFolder)] : []),
    ...changedCards,
    ...(endedCards?.contextBlocks ?? []),
    ...(changedRecords?.contextBlocks ?? []),
    ...missingServers,
  ];
  const onTold = () => {
    changedFiles?.onTold();
    changedRecords?.onTold();
    endedCards?.onTold();
    currentTask?.onTold();
  };
  if (!decline) return { ...turn, contextBlocks, agent, servers, codeModeEnabled, sessionRegistered, onTold };
  request.blockedReason = decline.notice.message;
  emitOstralNotice(context, session, decline.notice);
  await lifecycle.decline(decline.gate, decline.telemetry);
  return undefined;
}
