import { join } from 'node:path';
import { isRecord } from '@ostral/core/json/is-record';
import type { DurablePendingUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import type { LastMessageRole, SessionFields, SessionTokenUsage } from '@ostral/core/sessions/session-fields';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { atomicWriteJsonSync } from '../files/atomic-write';
import { readJsonFileSync } from '../files/read-json';
import {
  ensureSessionDir,
  getSessionPath,
  OSTRAL_SIDECAR_FILENAME,
  ostralSidecarPath,
} from './session-paths';
import type { StoredPendingInput } from './stored-pending-input';
import type { TranscriptConvergenceSignature } from './transcript/convergence-signature';
import type { EntryExtensionsByUuid } from './transcript/entry-extensions';
import type { SessionFileRefOverrides } from './transcript/file-ref-overrides';
import type { OstralTranscriptInsertion } from './transcript/insertions';

export const OSTRAL_SIDECAR_VERSION = 1;
const OSTRAL_TRANSCRIPT_STATE_VERSION = 1;

/** States that the agent engine's own transcript is the authority for the conversation. */
interface TranscriptState {
  version: number;
  authority: 'sdk';
  provenance: 'sdk-native';
}

/** Everything durable about a session except the conversation, which the agent engine keeps. */
export interface OstralSidecar extends SessionFields {
  sidecarVersion: number;
  sessionId: string;
  customTitle?: string;
  /** With `sdkCwd`, names the engine's transcript file. */
  sdkSessionId?: string;
  sdkCwd?: string;
  /** The engine sessions that the chat has left behind, whose transcripts go when it is deleted. */
  formerSdkSessionIds?: string[];
  lastMessageRole?: LastMessageRole;
  lastFinalMessageId?: string;
  entryExtensionsByUuid?: EntryExtensionsByUuid;
  ostralTranscriptInsertions?: OstralTranscriptInsertion[];
  /** The whole chat, for as long as no transcript of the engine's holds it. */
  unsentEntries?: SessionEntry[];
  /** Present while a turn is under way: the run of the application whose end would cut it short. */
  turnOfRun?: string;
  sessionFileRefsByToolUseId?: SessionFileRefOverrides;
  runtimeTranscriptSignature?: TranscriptConvergenceSignature;
  pendingInputs?: StoredPendingInput[];
  pendingUserActionRequests?: DurablePendingUserActionRequest[];
  transcriptState?: TranscriptState;
  legacyDraftsNoticeShownAt?: number;
}

export function localSdkTranscriptState(): TranscriptState {
  return { version: OSTRAL_TRANSCRIPT_STATE_VERSION, authority: 'sdk', provenance: 'sdk-native' };
}

export function stripLegacyTokenUsageContextWindow(
  usage: (SessionTokenUsage & { contextWindow?: number }) | undefined,
): SessionTokenUsage | undefined {
  if (!usage) return undefined;
  const { contextWindow: _legacy, ...current } = usage;
  return current;
}

function sanitizeOstralSidecar(sidecar: OstralSidecar): OstralSidecar {
  if (!sidecar.tokenUsage) return sidecar;
  return { ...sidecar, tokenUsage: stripLegacyTokenUsageContextWindow(sidecar.tokenUsage) };
}

/** How many entries the session's transcript had when it was last seen. */
export function expectedTranscriptEntryCount(sidecar: OstralSidecar | null): number {
  return Math.max(sidecar?.runtimeTranscriptSignature?.entryCount ?? 0, sidecar?.messageCount ?? 0);
}

/** There is no schema check: readers take the keys they know, so files of other versions still open. */
export function readSidecarInFolder(sessionDir: string): OstralSidecar | null {
  try {
    const content = readJsonFileSync(join(sessionDir, OSTRAL_SIDECAR_FILENAME));
    return isSidecar(content) ? sanitizeOstralSidecar(content) : null;
  } catch {
    return null;
  }
}

const isSidecar = (content: unknown): content is OstralSidecar => isRecord(content);

/** The file as it is on disk. To change a sidecar, start from `readSidecarToChange`. */
export function readOstralSidecar(workspaceRootPath: string, sessionId: string): OstralSidecar | null {
  return readSidecarInFolder(getSessionPath(workspaceRootPath, sessionId));
}

/** Writes at once, past the persistence queue. */
export function writeOstralSidecar(
  workspaceRootPath: string,
  sessionId: string,
  sidecar: OstralSidecar,
): void {
  ensureSessionDir(workspaceRootPath, sessionId);
  atomicWriteJsonSync(ostralSidecarPath(workspaceRootPath, sessionId), sanitizeOstralSidecar(sidecar));
}
