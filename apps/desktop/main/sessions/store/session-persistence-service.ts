import { setImmediate as nextTask } from 'node:timers/promises';
import type { Workspace } from '@ostral/core/config/stored-config';
import { pick } from '@ostral/core/records/pick';
import type { SessionBinding } from '@ostral/core/sessions/session-binding';
import { generateMessageId } from '@ostral/core/transcript/message-id';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { setAside } from '@ostral/shared/files/set-aside';
import { type Logger, sessionLog } from '@ostral/shared/logging/logger';
import {
  type CreateStoredSessionOptions,
  createSession,
  type StoredSessionRecord,
} from '@ostral/shared/sessions/create-session';
import { migrateLegacySessionJsonl } from '@ostral/shared/sessions/legacy/jsonl-migration';
import { applyMetadataPatch, type SessionMetadataPatch } from '@ostral/shared/sessions/metadata-patch';
import {
  type SessionPersistenceQueue,
  sessionPersistenceQueue,
} from '@ostral/shared/sessions/persistence-queue';
import { getExistingSessionIds } from '@ostral/shared/sessions/session-id';
import { getSessionPath, ostralSidecarPath } from '@ostral/shared/sessions/session-paths';
import { expectedTranscriptEntryCount, type OstralSidecar } from '@ostral/shared/sessions/sidecar';
import { deleteSession } from '@ostral/shared/sessions/storage';
import {
  buildLocalSdkTranscriptConvergenceSignature,
  compareLocalSdkTranscriptConvergenceSignatures,
} from '@ostral/shared/sessions/transcript/convergence-signature';
import {
  localClaudeSdkSidecarBindingFields,
  setLocalClaudeSdkRuntimeBinding,
} from '../../session-runtime/local/runtime-binding';
import type { SessionInstance } from '../session-instance';
import {
  applyLoadedSessionState,
  type HydratedProductTranscript,
  type SessionHydrationResult,
} from './hydration-state';
import { type PersistedSessionProjection, persistedProjectionFromSidecar } from './persisted-projection';
import { rebuildSidecar } from './rebuild-sidecar';
import { type PersistOutcome, type SessionAddress, SidecarStore } from './sidecar-store';
import { type ToolDisplayDeps, TranscriptLoader, type TranscriptLoadInput } from './transcript-loader';

/** Some ten milliseconds of hashing. */
const ENTRIES_PER_HASH_STEP = 100;

interface SessionPersistenceDeps extends ToolDisplayDeps {
  getWorkspaces?(): Workspace[];
  queue?: SessionPersistenceQueue;
  log?: Pick<Logger, 'debug' | 'warn'>;
}

function loadInputOf(session: SessionInstance): TranscriptLoadInput {
  return {
    workspaceRootPath: session.workspace.rootPath,
    workspaceId: session.workspace.id,
    sessionId: session.id,
    ...localClaudeSdkSidecarBindingFields(session),
    workingDirectory: session.workingDirectory,
    accountLabels: session.lastAdditionalServers?.accountLabels,
  };
}

/**
 * Carries sessions to and from disk. The conversation is the engine's file and is only ever read.
 * A method that waits for its write rejects when the write fails.
 */
export class SessionPersistenceService {
  /** Names this run of the application. */
  private readonly run = generateMessageId();
  private readonly workspaces: () => Workspace[];
  private readonly queue: SessionPersistenceQueue;
  private readonly log: Pick<Logger, 'debug' | 'warn'>;
  private readonly sidecars: SidecarStore;
  private readonly loader: TranscriptLoader;

  constructor(deps: SessionPersistenceDeps = {}) {
    this.workspaces = deps.getWorkspaces ?? getWorkspaces;
    this.queue = deps.queue ?? sessionPersistenceQueue;
    this.log = deps.log ?? sessionLog;
    this.sidecars = new SidecarStore(this.queue);
    this.loader = new TranscriptLoader({
      ...deps,
      run: this.run,
      sidecars: this.sidecars,
      resolveWorkspace: (rootPath) => this.resolveWorkspace(rootPath),
      log: this.log,
    });
  }

  /** The id is free in every workspace, because the session manager and the pages know a session by its id alone. */
  createSession(
    workspaceRootPath: string,
    options: CreateStoredSessionOptions = {},
  ): Promise<StoredSessionRecord> {
    const reservedIds = this.workspaces().flatMap(({ rootPath }) => [...getExistingSessionIds(rootPath)]);
    return createSession(workspaceRootPath, { ...options, reservedIds });
  }

  /** Rebuilds the sidecar from the session and queues its write. Also refreshes the session's summary fields. */
  persistSidecar(session: SessionInstance): PersistedSessionProjection {
    const address = { workspaceRootPath: session.workspace.rootPath, sessionId: session.id };
    const stored = this.sidecars.readToChange(address);
    if (!stored) setAside(ostralSidecarPath(address.workspaceRootPath, session.id));

    const expectedEntryCount = expectedTranscriptEntryCount(stored);
    const isLoadedEmpty = session.messagesLoaded && session.entries.length === 0 && expectedEntryCount > 0;
    if (isLoadedEmpty) {
      this.log.warn('Preserving existing transcript metadata after loaded-empty sidecar write', {
        sessionId: session.id,
        expectedEntryCount,
      });
    }
    const sidecar = rebuildSidecar(session, stored ?? {}, {
      run: this.run,
      hasTranscript: session.messagesLoaded && !isLoadedEmpty,
    });

    session.name = sidecar.customTitle;
    Object.assign(
      session,
      pick(sidecar, [
        'createdAt',
        'lastUsedAt',
        'lastMessageAt',
        'preview',
        'messageCount',
        'compactionCount',
      ]),
    );
    if (session.runtimeBinding.provider === 'local-claude-sdk')
      setLocalClaudeSdkRuntimeBinding(session, sidecar);
    this.queue.enqueue({ ...address, sidecar });
    return persistedProjectionFromSidecar(
      sidecar,
      session.workspace,
      session.entries,
      session.messagesLoaded,
    );
  }

  persistSessionMetadataPatch(
    input: SessionAddress & { updates: SessionMetadataPatch },
  ): Promise<PersistOutcome> {
    return this.sidecars.update(input, (stored) => applyMetadataPatch(stored, input.updates));
  }

  persistNormalizedBinding({
    connectionBinding,
    ...address
  }: SessionAddress & { connectionBinding: SessionBinding }): Promise<PersistOutcome> {
    migrateLegacySessionJsonl(address.workspaceRootPath, address.sessionId);
    return this.persistSessionMetadataPatch({ ...address, updates: { connectionBinding } });
  }

  /** Drops the session's pending writes and, when asked, its folder. Rejects when that fails. */
  async discardSessionPersistence(input: SessionAddress & { deleteFromDisk: boolean }): Promise<void> {
    const { workspaceRootPath, sessionId } = input;
    await this.queue.cancelAndWait(sessionId, workspaceRootPath);
    if (input.deleteFromDisk && !(await deleteSession(workspaceRootPath, sessionId))) {
      throw new Error(
        `Could not delete the folder ${getSessionPath(workspaceRootPath, sessionId)}. Close any program that uses its files and try again.`,
      );
    }
  }

  /** Does not reject: a sidecar that could not be written waits for the next write. */
  async flushSession(sessionId: string): Promise<void> {
    await this.queue.flush(sessionId);
  }

  /** For an answer to the user that tells of a change as saved. */
  async requireSaved(sessionId: string): Promise<void> {
    const failure = await this.queue.flush(sessionId);
    if (failure) throw failure;
  }

  flushAllSessions(): Promise<void> {
    return this.queue.flushAll();
  }

  readSessionSidecar(workspaceRootPath: string, sessionId: string): OstralSidecar | null {
    return this.sidecars.read({ workspaceRootPath, sessionId });
  }

  resolveWorkspace(workspaceRootPath: string): Workspace | null {
    return this.workspaces().find(({ rootPath }) => rootPath === workspaceRootPath) ?? null;
  }

  resolveWorkspaceId(workspaceRootPath: string): string | undefined {
    return this.resolveWorkspace(workspaceRootPath)?.id;
  }

  async ensureMessagesLoaded(session: SessionInstance): Promise<void> {
    if (session.messagesLoaded) return;
    const result = await this.loader.hydrate(loadInputOf(session));
    // A caller that shared this load may have applied it, and added rows since.
    if (session.messagesLoaded) return;
    // What was sent since the first attempt is in no file. Before that, there can only be the error of a failed send.
    if (!result.messagesLoaded && session.pendingInputsRestored) return;
    if (result.messagesLoaded && session.entries.length === 0)
      void this.checkSignatureLater(session, result.transcript.entries);
    applyLoadedSessionState(session, result);
  }

  /**
   * For a session that is opened from disk. Entries in memory were built from a turn's events and never equal the
   * engine's rows, so a read that is to replace them is not checked. Hashing costs more than reading and only feeds
   * a log line, so the transcript does not wait for it, and nor does anything else for long: each step goes on from
   * the hash of the last.
   */
  private async checkSignatureLater(
    { id, workspace }: SessionInstance,
    entries: readonly SessionEntry[],
  ): Promise<void> {
    const sidecar = this.readSessionSidecar(workspace.rootPath, id);
    const expected = sidecar?.runtimeTranscriptSignature;
    // A turn that was cut short has other rows by now.
    if (!expected || sidecar.turnOfRun) return;
    for (let end = ENTRIES_PER_HASH_STEP; end < entries.length; end += ENTRIES_PER_HASH_STEP) {
      await nextTask();
      buildLocalSdkTranscriptConvergenceSignature(entries.slice(0, end));
    }
    await nextTask();
    const actual = buildLocalSdkTranscriptConvergenceSignature(entries);
    const difference = compareLocalSdkTranscriptConvergenceSignatures(expected, actual);
    if (!difference) return;
    this.log.warn('Reloaded transcript product signature differs from last runtime signature', {
      sessionId: id,
      ...difference,
    });
  }

  /** The newest entries of a long transcript, which leaves the session unloaded; empty for a short one. */
  readTranscriptEnd(session: SessionInstance): Promise<SessionEntry[]> {
    return this.loader.readEnd(loadInputOf(session));
  }

  /** The transcript as it is on disk now. No session in memory is changed. */
  readCurrentTranscript(session: SessionInstance): Promise<SessionHydrationResult> {
    return this.loader.loadMessages(loadInputOf(session));
  }

  /** Loads a transcript for reading only; no session in memory is changed. */
  async readHydratedProductTranscript(input: TranscriptLoadInput): Promise<HydratedProductTranscript> {
    const workspaceId = input.isForText ? undefined : this.resolveWorkspaceId(input.workspaceRootPath);
    return (await this.loader.hydrate({ ...input, workspaceId })).transcript;
  }
}
