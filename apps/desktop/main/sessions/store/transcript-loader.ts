/*
 * Builds the entries and state that a session takes over from the engine's transcript and the
 * session's sidecar. A full load settles the engine binding, reads the rows, turns to unsent
 * entries and then to legacy messages when there are none, merges in the application's rows and
 * decorates tool calls. It reads the sidecar again at the end, so that the session state is
 * current. If rows were expected and no source has them, the result is an error notice marked as
 * not loaded. A shorter path reads just the end of the transcript and yields entries without
 * state.
 */
import type { SlashCommandSkill } from '@ostral/core/agent/slash-commands';
import { withDeadline } from '@ostral/core/async/with-deadline';
import type { Workspace } from '@ostral/core/config/stored-config';
import { pickDefined } from '@ostral/core/records/pick';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { generateMessageId } from '@ostral/core/transcript/message-id';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { findFolder } from '@ostral/shared/files/folder-reach';
import type { Logger } from '@ostral/shared/logging/logger';
import {
  readSdkTranscriptEnd,
  readSdkTranscriptFromBinding,
} from '@ostral/shared/sessions/engine/read-transcript';
import {
  LEGACY_TRANSCRIPT_DISPLAY_FALLBACK_EVENT,
  readLegacyTranscriptDisplayFallback,
} from '@ostral/shared/sessions/legacy/display-fallback';
import { applyLegacyDraftsRecoveryToSidecar } from '@ostral/shared/sessions/legacy/drafts';
import { expandStoredPath } from '@ostral/shared/sessions/session-metadata';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { expectedTranscriptEntryCount, type OstralSidecar } from '@ostral/shared/sessions/sidecar';
import { hydrateOstralTranscript } from '@ostral/shared/sessions/transcript/hydrate-transcript';
import {
  applyOstralTranscriptInsertions,
  insertionsAnchoredIn,
} from '@ostral/shared/sessions/transcript/insertions';
import { withInterruption } from '@ostral/shared/sessions/transcript/interruption';
import { loadAllSkills } from '@ostral/shared/skills/skill-storage';
import {
  type LocalClaudeSdkBindingFields,
  localClaudeSdkRuntimeBindingFromFields,
} from '../../session-runtime/local/runtime-binding';
import { type AccountLabels, accountLabelsFromCatalog, type CatalogAccounts } from './account-labels';
import { type SessionHydrationResult, sessionHydrationStateFromSidecar } from './hydration-state';
import { findOwnResults } from './own-results';
import { persistedProjectionFromSidecar } from './persisted-projection';
import { recoverSdkSessionBindingFromSidecar } from './recovery/recover-binding';
import type { SessionAddress, SidecarStore } from './sidecar-store';

/** Labels only decorate tool calls, so a slow backend must not hold up a transcript. */
const ACCOUNT_LABELS_DEADLINE_MS = 1500;

/**
 * In a full load the binding and the working directory in the sidecar go before those given here,
 * which serve when the sidecar has none. `readEnd` uses the values given here.
 */
export interface TranscriptLoadInput extends SessionAddress, LocalClaudeSdkBindingFields {
  workspaceId?: string;
  workingDirectory?: string;
  /**
   * When this is set, even to an empty object, the catalog is not asked.
   */
  accountLabels?: AccountLabels;
  /** For a reader of the text alone: the rest takes a request to the backend, all files of the skills and the settings. */
  isForText?: boolean;
}

export interface ToolDisplayDeps {
  /** Answers an empty list while nobody is signed in. */
  fetchIntegrationsCatalog?(workspaceId: string): Promise<readonly CatalogAccounts[]>;
  attachToolDisplayMeta?(
    entries: SessionEntry[],
    places: Pick<TranscriptLoadInput, 'workspaceRootPath' | 'workingDirectory'>,
    accountLabels: AccountLabels,
  ): SessionEntry[] | Promise<SessionEntry[]>;
}

interface TranscriptLoaderDeps extends ToolDisplayDeps {
  /** Names this run of the application. */
  run: string;
  sidecars: SidecarStore;
  /**
   * With null, the result carries no metadata, but its entries and session state are still built.
   */
  resolveWorkspace(workspaceRootPath: string): Workspace | null;
  log: Pick<Logger, 'debug' | 'warn'>;
}

function buildTranscriptMissingNotice(sessionId: string, expectedEntryCount: number): SessionEntry {
  return {
    type: 'system',
    subtype: 'ostral_notice',
    level: 'error',
    message: `This transcript could not be loaded from local SDK storage. Ostral expected ${expectedEntryCount} entries and will retry when the session is opened again.`,
    uuid: generateMessageId(),
    session_id: sessionId,
  };
}

/** What the engine never took up is not lost with its transcript. */
function withUnsentMessages(notice: SessionEntry, sidecar: OstralSidecar | null): SessionEntry[] {
  // Merging into an empty list leaves the application's own rows alone, and of those just the
  // user's messages are kept, after the notice.
  const own = applyOstralTranscriptInsertions([], sidecar?.ostralTranscriptInsertions);
  return [notice, ...own.filter(({ type }) => type === 'user')];
}

const hasToolCall = (entry: SessionEntry) => blocksOf(entry).some(({ type }) => type === 'tool_use');

async function loadSkillReferences(
  workspaceRootPath: string,
  workingDirectory: string | undefined,
): Promise<SlashCommandSkill[]> {
  // The result of the lookup is not used, just waited for. `loadAllSkills` then returns its list
  // synchronously and holds up the thread while it runs.
  if (workingDirectory) await findFolder(workingDirectory);
  return loadAllSkills(workspaceRootPath, workingDirectory).map(({ slug, sdkCommand, metadata }) => ({
    slug,
    sdkCommand,
    displayLabel: metadata.name,
  }));
}

/** Reads a session's conversation from the engine's files and merges the application's own rows into it. */
export class TranscriptLoader {
  /**
   * Holds loads that are still running, not their results: an entry goes when its load settles, so
   * the next call reads from disk again.
   */
  private readonly loads = new Map<string, Promise<SessionHydrationResult>>();

  constructor(private readonly deps: TranscriptLoaderDeps) {}

  /** Callers that overlap share one load, which may have begun before the latest rows were written. */
  hydrate(input: TranscriptLoadInput): Promise<SessionHydrationResult> {
    // A text load has no session state or metadata, so it must not be shared with a caller that
    // opens the session; hence `isForText` is in the key. The NUL cannot occur in a path, so the
    // parts cannot run together. The other fields are not in the key: a caller that joins a load
    // gets what the first caller's labels and folders led to.
    const hydrationKey = [input.workspaceRootPath, input.sessionId, input.isForText].join('\0');
    const load =
      this.loads.get(hydrationKey) ?? this.loadMessages(input).finally(() => this.loads.delete(hydrationKey));
    // The removal in `finally` runs in a later microtask at the earliest, so it cannot come before
    // this line and leave a settled load behind. For a shared load this sets the same promise
    // again.
    this.loads.set(hydrationKey, load);
    return load;
  }

  /** The newest entries of a long transcript, to be shown until it is loaded. Empty when there is no such short cut. */
  async readEnd(input: TranscriptLoadInput): Promise<SessionEntry[]> {
    const { workspaceRootPath, workingDirectory, sdkSessionId, sdkCwd } = input;
    const sidecar = this.deps.sidecars.read(input);
    // This path needs a complete binding from the caller; it does not look for one in the sidecar
    // or try to recover it.
    if (!sidecar || !sdkSessionId || !sdkCwd) return [];
    const rows = await readSdkTranscriptEnd(
      { sdkSessionId, sdkCwd },
      { skills: await loadSkillReferences(workspaceRootPath, workingDirectory) },
    );
    // An insertion anchored to an older entry has no place among the rows that were read, so just
    // those with an anchor here are merged. The narrowed list goes into a copy, and the sidecar
    // itself keeps them all.
    const ostralTranscriptInsertions = insertionsAnchoredIn(rows, sidecar.ostralTranscriptInsertions);
    const entries = this.hydrateRows(rows, { ...sidecar, ostralTranscriptInsertions }, sdkSessionId);
    // Account labels would have to be waited for; they come with the whole transcript.
    return this.attachToolDisplay(entries, { ...input, accountLabels: input.accountLabels ?? {} });
  }

  /**
   * Each call reads anew, without the sharing that `hydrate` adds. It can also write: a recovered
   * binding and recovered legacy drafts are stored in the sidecar on the way.
   */
  async loadMessages(input: TranscriptLoadInput): Promise<SessionHydrationResult> {
    const { sidecars, log } = this.deps;
    const { workspaceRootPath, sessionId } = input;
    const sessionDir = getSessionPath(workspaceRootPath, sessionId);
    const sidecar = sidecars.read(input);
    const binding = await this.resolveBinding(input, sidecar, sessionDir);
    const { sdkSessionId, sdkCwd } = binding;

    const workingDirectory = expandStoredPath(sidecar?.workingDirectory) ?? input.workingDirectory;
    let rows = sdkSessionId
      ? await readSdkTranscriptFromBinding(
          { sdkSessionId, sdkCwd },
          {
            skills: input.isForText ? [] : await loadSkillReferences(workspaceRootPath, workingDirectory),
          },
        )
      : [];

    // Entries kept in the sidecar stand in when the engine has no rows. A lone user entry gets
    // `isUnsent`; with a user and an assistant entry both stay as they are, since the answer shows
    // that the message went out. The array check keeps a stored value of another shape from
    // breaking the load.
    if (rows.length === 0 && Array.isArray(sidecar?.unsentEntries)) {
      const isAnswered = sidecar.unsentEntries.some(({ type }) => type === 'assistant');
      rows = sidecar.unsentEntries.map((entry) =>
        entry.type === 'user' && !isAnswered ? { ...entry, isUnsent: true } : entry,
      );
    }

    const expectedEntryCount = expectedTranscriptEntryCount(sidecar);
    // With 5 entries expected and none found, the legacy messages are tried. With 0 expected, an
    // empty list is a valid transcript and counts as loaded.
    if (rows.length === 0 && expectedEntryCount > 0) {
      const details = { sessionId, sdkSessionId, sdkCwd, expectedEntryCount };
      const fallback = readLegacyTranscriptDisplayFallback(sessionDir, sidecar);
      if (!fallback) {
        log.warn('Refusing to mark expected transcript as loaded empty', details);
        const notice = buildTranscriptMissingNotice(sdkSessionId ?? sessionId, expectedEntryCount);
        // The false matters when the sidecar is next rebuilt: a session that is not loaded is not
        // taken to have a transcript, so this notice does not replace what is known of the real
        // one.
        return this.buildResult(input, binding, withUnsentMessages(notice, sidecar), false);
      }
      rows = fallback.entries;
      log.warn(LEGACY_TRANSCRIPT_DISPLAY_FALLBACK_EVENT, {
        ...details,
        legacyMessageCount: fallback.legacyMessageCount,
        fallbackEntryCount: rows.length,
      });
    }

    // What is found here takes the sidecar's place in the merge below.
    const withResults = input.isForText ? sidecar : await findOwnResults(sidecars, input, rows);
    const hydrated = this.hydrateRows(rows, withResults, sdkSessionId ?? sessionId);
    // A text load stops before tool display, the drafts notice and the second sidecar read, so its
    // null state is not meant to be applied to a session.
    if (input.isForText)
      return {
        messagesLoaded: true,
        transcript: { entries: hydrated, metadata: null },
        sessionState: null,
      };
    const displayed = await this.attachToolDisplay(hydrated, input);
    const entries = await this.appendLegacyDraftsNotice(displayed, input, sdkSessionId ?? sessionId);
    log.debug(`Lazy-loaded ${rows.length} entries for session ${sessionId}`);
    return this.buildResult(input, binding, entries, true);
  }

  private hydrateRows(
    rows: readonly SessionEntry[],
    sidecar: OstralSidecar | null,
    sessionIdForEntry: string,
  ): SessionEntry[] {
    const entries = hydrateOstralTranscript(rows, sidecar);
    const run = sidecar?.turnOfRun;
    // A turn marked with this run may still be going on, so nothing is added. With `A` stored and
    // `B` running, the turn ended with its run and the entries get an interruption. Its uuid is
    // the stored run, so it is the same at each load.
    if (!run || run === this.deps.run) return entries;
    return withInterruption(entries, { uuid: run, session_id: sessionIdForEntry });
  }

  private async resolveBinding(
    input: TranscriptLoadInput,
    sidecar: OstralSidecar | null,
    sessionDir: string,
  ): Promise<LocalClaudeSdkBindingFields> {
    const { sidecars, log } = this.deps;
    const known = {
      sdkSessionId: sidecar?.sdkSessionId ?? input.sdkSessionId,
      sdkCwd: expandStoredPath(sidecar?.sdkCwd) ?? input.sdkCwd,
    };
    // Recovery is tried only when neither the sidecar nor the caller knows an engine session. If
    // it finds nothing, the binding stays without an id and no engine rows are read.
    const recovered = known.sdkSessionId ? null : await recoverSdkSessionBindingFromSidecar(sessionDir);
    if (!recovered) return known;
    // The recovered binding serves this load even when it could not be stored.
    await sidecars.storeRecoveredBinding({ ...input, ...recovered }).catch(ignoreFailedWrite);
    log.debug(`Recovered SDK transcript binding for session ${input.sessionId}: ${recovered.sdkSessionId}`);
    return recovered;
  }

  private async attachToolDisplay(
    entries: SessionEntry[],
    input: TranscriptLoadInput,
  ): Promise<SessionEntry[]> {
    // Without a tool call there is nothing to label, so the catalog request and its wait are
    // spared.
    if (!this.deps.attachToolDisplayMeta || !entries.some(hasToolCall)) return entries;
    const labels = input.accountLabels ?? (await this.resolveToolDisplayAccountLabels(input.workspaceId));
    return this.deps.attachToolDisplayMeta(entries, input, labels);
  }

  private async resolveToolDisplayAccountLabels(workspaceId: string | undefined): Promise<AccountLabels> {
    // Having no workspace id, no way to fetch or a failed request all lead to empty labels, so the
    // transcript still appears.
    if (!workspaceId || !this.deps.fetchIntegrationsCatalog) return {};
    try {
      const catalog = await withDeadline(
        this.deps.fetchIntegrationsCatalog(workspaceId),
        ACCOUNT_LABELS_DEADLINE_MS,
      );
      return accountLabelsFromCatalog(catalog ?? []);
    } catch (error) {
      this.deps.log.warn('[tool-display] Failed to resolve account labels for transcript display:', error);
      return {};
    }
  }

  private async appendLegacyDraftsNotice(
    entries: SessionEntry[],
    address: SessionAddress,
    sessionIdForEntry: string,
  ): Promise<SessionEntry[]> {
    // The sidecar may have changed since the load began, if only by a recovered binding, so
    // recovery starts from a new read.
    const sidecar = this.deps.sidecars.read(address);
    if (!sidecar) return entries;
    const recovery = applyLegacyDraftsRecoveryToSidecar({
      sidecar,
      entries,
      sessionDir: getSessionPath(address.workspaceRootPath, address.sessionId),
      sessionIdForEntry,
      noticeUuid: generateMessageId(),
      now: Date.now(),
    });
    if (!recovery) return entries;
    // The change ignores the stored value, which holds only because nothing is awaited since the
    // read above; an await in between could let this write undo a newer change. The notice is
    // shown even if the write fails.
    await this.deps.sidecars.update(address, () => recovery.updatedSidecar).catch(ignoreFailedWrite);
    return [...entries, recovery.notice];
  }

  private buildResult(
    address: SessionAddress,
    binding: LocalClaudeSdkBindingFields,
    entries: SessionEntry[],
    messagesLoaded: boolean,
  ): SessionHydrationResult {
    // Read again: a rename or a queued message that came during the load must not be undone by applying it.
    const sidecar = this.deps.sidecars.read(address);
    const workspace = this.deps.resolveWorkspace(address.workspaceRootPath);
    const isBound = Boolean(binding.sdkSessionId || binding.sdkCwd);
    // The binding is later spread over this state, so a recovered one reaches the session even if
    // its write failed. Without a sidecar the lists are empty, and without a binding as well the
    // whole state is null.
    const stored = sidecar
      ? sessionHydrationStateFromSidecar(sidecar)
      : { pendingInputs: [], pendingUserActionRequests: [] };
    return {
      messagesLoaded,
      transcript: {
        entries,
        runtimeBinding: isBound ? localClaudeSdkRuntimeBindingFromFields(binding) : undefined,
        metadata:
          sidecar && workspace && persistedProjectionFromSidecar(sidecar, workspace, entries, messagesLoaded),
      },
      sessionState:
        sidecar || isBound ? { ...stored, ...pickDefined(binding, ['sdkSessionId', 'sdkCwd']) } : null,
    };
  }
}

/** The queue has reported the failure and will write again; a full disk is no reason not to show a chat. */
function ignoreFailedWrite(): void {}
