/*
 * Reads the link from a session folder to its engine transcript, and searches for the transcript
 * when the link is lost. Recovery first tries the transcripts of the working folder saved in the
 * sidecar, then, if that is another folder and gave nothing, those of the session folder under
 * looser rules. Each pass is reported through the record callback. A recovered binding is only
 * returned, so a caller that wants to keep it must store it.
 */
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { readSdkTranscriptFromBinding } from '@ostral/shared/sessions/engine/read-transcript';
import {
  findSdkSessionStoreFilesForCwd,
  type SdkTranscriptBinding,
} from '@ostral/shared/sessions/engine/sdk-session-store';
import { expandStoredPath } from '@ostral/shared/sessions/session-metadata';
import { readSidecarInFolder } from '@ostral/shared/sessions/sidecar';
import { recoverSdkSessionBindingFromCandidates } from './recovery-pass';
import type { RecoveryPassOptions } from './recovery-result';
import { type RecoveryEvent, recordSdkTranscriptRecoveryTelemetry } from './recovery-telemetry';

/**
 * Null covers both a missing sidecar and one without an engine session id.
 */
export function readSdkSessionBinding(sessionDir: string): SdkTranscriptBinding | null {
  const sidecar = readSidecarInFolder(sessionDir);
  return sidecar?.sdkSessionId
    ? { sdkSessionId: sidecar.sdkSessionId, sdkCwd: expandStoredPath(sidecar.sdkCwd) }
    : null;
}

async function listCandidates(cwd: string): Promise<SdkTranscriptBinding[]> {
  return (await findSdkSessionStoreFilesForCwd(cwd)).map(({ sdkSessionId, sdkCwd }) => ({
    sdkSessionId,
    sdkCwd,
  }));
}

/** Finds the transcript of a session that has lost its engine session id. Writes nothing. */
export async function recoverSdkSessionBindingFromSidecar(
  sessionDir: string,
  record: (event: RecoveryEvent) => void = recordSdkTranscriptRecoveryTelemetry,
): Promise<SdkTranscriptBinding | null> {
  const sidecar = readSidecarInFolder(sessionDir);
  if (!sidecar) return null;
  const savedCwd = expandStoredPath(sidecar.sdkCwd);
  if (!savedCwd) {
    // Reported only when there was a conversation to lose, shown by a signature or a message count
    // above 0; otherwise the null goes unrecorded.
    if (sidecar.runtimeTranscriptSignature || (sidecar.messageCount ?? 0) > 0) {
      const result = { status: 'rejected', reason: 'sidecar_missing_sdk_cwd' } as const;
      record({ sidecar, scope: 'sidecar', result, candidateCount: 0 });
    }
    return null;
  }

  const savedCwdSameAsSessionDir = savedCwd === sessionDir;
  const runPass = async (
    scope: RecoveryEvent['scope'],
    candidates: SdkTranscriptBinding[],
    options: RecoveryPassOptions,
  ) => {
    const result = await recoverSdkSessionBindingFromCandidates(sidecar, candidates, options);
    record({ sidecar, scope, result, candidateCount: candidates.length, savedCwdSameAsSessionDir });
    return result.binding ?? null;
  };

  // In a folder that sessions can share, a lone transcript may well be another session's.
  const saved = await listCandidates(savedCwd);
  const binding = await runPass('saved_sdk_cwd', saved, { trustUniqueCandidate: savedCwdSameAsSessionDir });
  // When both folders are the same, a second pass would only list the same transcripts again.
  if (binding || savedCwdSameAsSessionDir) return binding;

  // Tail drift is allowed only if the saved folder held no transcripts at all. If it held some and
  // they were rejected, the loosest growth check stays off here.
  return runPass('current_session_dir', await listCandidates(sessionDir), {
    allowStaleSignatureMetadataFallback: true,
    allowUniquePreviewSupersetFallback: true,
    allowOstralOnlyTailDriftFallback: saved.length === 0,
  });
}

/** The engine's rows of a session, by its stored binding or else a recovered one, which is not saved. */
export async function readSdkTranscript(sessionDir: string): Promise<SessionEntry[]> {
  // A stored id takes precedence and is not checked here, so recovery runs only when the sidecar
  // has none.
  const binding =
    readSdkSessionBinding(sessionDir) ?? (await recoverSdkSessionBindingFromSidecar(sessionDir));
  return binding ? readSdkTranscriptFromBinding(binding) : [];
}
