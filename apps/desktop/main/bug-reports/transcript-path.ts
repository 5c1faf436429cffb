/*
 * Finds the SDK transcript, first by the session's known ID and then by one recovered from the
 * session's folder.
 */
import { findSdkSessionStoreFilePath } from '@ostral/shared/sessions/engine/sdk-session-store';
import { recoverSdkSessionBindingFromSidecar } from '../sessions/store/recovery/recover-binding';

export async function resolveBugReportSdkTranscriptPath(
  sdkSessionId: string | undefined,
  sessionDir: string,
): Promise<string | null> {
  const livePath = sdkSessionId && (await findSdkSessionStoreFilePath(sdkSessionId));
  if (livePath) return livePath;
  const recovered = await recoverSdkSessionBindingFromSidecar(sessionDir);
  // A recovered ID may still have no file, which gives null.
  return recovered && findSdkSessionStoreFilePath(recovered.sdkSessionId);
}
