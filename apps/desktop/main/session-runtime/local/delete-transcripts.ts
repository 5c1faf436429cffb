import { readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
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

/** The engine keeps what commands in the background have printed among the temporary files. */
async function deleteOutputs({ sdkSessionId }: SdkTranscriptBinding): Promise<void> {
  // It comes from a file of the chat, and ".." or nothing would take all of them.
  if (!/^[\w-]+$/.test(sdkSessionId)) return;
  const list = (folder: string) => readdir(folder).catch(() => []);
  for (const temporary of new Set([tmpdir(), '/tmp']))
    for (const name of await list(temporary)) {
      if (!/^claude(?:-\d+)?$/.test(name)) continue;
      const projects = await list(join(temporary, name));
      // One after the other, thousands of them would keep the deleted chat on the screen.
      await Promise.all(
        projects.map((project) =>
          rm(join(temporary, name, project, sdkSessionId), { recursive: true, force: true }),
        ),
      );
    }
}

/** Deletes conversations for good, with those of their sub-agents, and what their commands have printed. */
export async function deleteTranscripts(bindings: readonly SdkTranscriptBinding[]): Promise<void> {
  ensureOstralSdkProcessEnv();
  await Promise.all(bindings.map(deleteTranscript));
  await Promise.all(bindings.map(deleteOutputs)).catch((error) =>
    sessionLog.warn("Could not delete what a chat's commands have printed:", error),
  );
}
