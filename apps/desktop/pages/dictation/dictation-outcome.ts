/*
 * Reports how an attempt at dictating ended, to the debug log in debug mode and to analytics after
 * a success. Callers hand over the outcome and go on without waiting.
 */
import { ipcClient } from '../bridge-client/ipc-client';

interface DictationOutcome {
  outcome: 'success' | 'error' | 'discarded';
  /** From the stop of the recording to the end of the attempt. */
  durationMs: number;
  audioSizeBytes: number;
  sessionId?: string;
  workspaceId?: string | null;
  errorMessage?: string;
}

async function report({
  outcome,
  durationMs,
  audioSizeBytes,
  sessionId,
  workspaceId,
  errorMessage,
}: DictationOutcome): Promise<void> {
  if (await ipcClient.isDebugMode()) {
    // Absent values leave a falsy entry, which `filter(Boolean)` drops from the line.
    const details = [
      `outcome=${outcome}`,
      `duration=${durationMs.toFixed(1)}ms`,
      `bytes=${audioSizeBytes}`,
      `hold=${errorMessage !== undefined}`,
      sessionId && `session=${sessionId}`,
      errorMessage && `error="${errorMessage}"`,
    ];
    ipcClient.debugLog('[dictation]', `[transcription] ${details.filter(Boolean).join(' ')}`);
  }
  // Errors and discarded attempts are not counted, nor is a success without both ids.
  if (outcome === 'success' && sessionId && workspaceId)
    await ipcClient.trackAnalyticsUiEvent({
      type: 'desktop_dictation_used',
      properties: { session_id: sessionId, workspace_id: workspaceId },
    });
}

/**
 * Failures end in a warning here, so reporting cannot disturb the dictation.
 */
export function recordDictationOutcome(outcome: DictationOutcome): void {
  report(outcome).catch((error) => console.warn('[dictation] Failed to record the outcome:', error));
}
