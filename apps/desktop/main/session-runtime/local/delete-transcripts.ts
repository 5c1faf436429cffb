import { deleteSession } from '@ostral/claude-agent-sdk/sessions';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { ensureOstralSdkProcessEnv } from '@ostral/shared/agent/launch/sdk-config';
import { whenReleased } from '@ostral/shared/files/when-released';
import { sessionLog } from '@ostral/shared/logging/logger';
import type { SdkTranscriptBinding } from '@ostral/shared/sessions/engine/sdk-session-store';

async function deleteTranscript({ sdkSessionId, sdkCwd }: SdkTranscriptBinding): Promise<void> {
  try {
    await whenReleased(async () => {
      // Without the folder where the engine worked, all are searched.
      if (sdkCwd) await deleteSession(sdkSessionId, { dir: sdkCwd }).catch(() => deleteSession(sdkSessionId));
      else await deleteSession(sdkSessionId);
    });
  } catch (error) {
    if (!toErrorMessage(error).includes('not found'))
      sessionLog.warn(`Could not delete the engine's transcript ${sdkSessionId}:`, error);
  }
}

/** Deletes conversations for good, with those of their sub-agents. */
export async function deleteTranscripts(bindings: readonly SdkTranscriptBinding[]): Promise<void> {
  ensureOstralSdkProcessEnv();
  await Promise.all(bindings.map(deleteTranscript));
}
