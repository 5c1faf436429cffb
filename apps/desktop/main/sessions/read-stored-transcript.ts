/*
 * Reads a session's transcript through the persistence service, with the place and runtime binding
 * taken from the session itself.
 */
import { localClaudeSdkSidecarBindingFields } from '../session-runtime/local/runtime-binding';
import type { SessionInstance } from './session-instance';
import type { HydratedProductTranscript } from './store/hydration-state';
import type { SessionPersistenceService } from './store/session-persistence-service';
import type { TranscriptLoadInput } from './store/transcript-loader';

/** The session's transcript as it is on disk. The session in memory is left alone. */
export function readStoredTranscript(
  store: SessionPersistenceService,
  session: SessionInstance,
  options?: Pick<TranscriptLoadInput, 'isForText'>,
): Promise<HydratedProductTranscript> {
  // `options` is spread last and, by its type, can set only `isForText`, so the caller does not
  // redirect the read to another session.
  return store.readHydratedProductTranscript({
    workspaceRootPath: session.workspace.rootPath,
    sessionId: session.id,
    ...localClaudeSdkSidecarBindingFields(session),
    workingDirectory: session.workingDirectory,
    ...options,
  });
}
