import { basename, isAbsolute } from 'node:path';
import { splitStoredName } from '@ostral/core/files/stored-name';
import { parseWorkResultToolCall } from '@ostral/core/work-results/work-result';
import { sessionLog } from '@ostral/shared/logging/logger';
import { findByReading } from '@ostral/shared/paths/find-by-reading';
import { fromGitBash } from '@ostral/shared/paths/portable-path';
import { needsCopy } from '@ostral/shared/session-tools/presentation/needs-copy';
import {
  recoverSessionFileRefFromStoredPath,
  sessionFileAttachmentService,
} from '../../attachments/session-file-attachment-service';
import { validateFilePath } from '../../platform/validate-file-path';
import type { SessionInstance } from '../session-instance';

/** Whatever folders the chats work in: a chat can leave the one that its result lies in. */
const canPagesAlwaysOpen = (path: string) =>
  validateFilePath(path, []).then(
    () => true,
    () => false,
  );

/**
 * Points the input at the file itself, wherever that lasts. Else the session gets a copy, and also of a file that a page
 * may not always open by its path: its card leads to the file through the copy.
 */
export async function normalizePresentWorkResultArtifactInput(
  session: Pick<SessionInstance, 'id' | 'workspace' | 'workingDirectory'>,
  toolName: string,
  input: Record<string, unknown>,
): Promise<Record<string, unknown>> {
  const artifact = parseWorkResultToolCall(toolName, input);
  if (artifact?.variant !== 'file' || !isAbsolute(artifact.filePath)) return input;

  const { workspace, id: sessionId, workingDirectory } = session;
  const scope = { workspaceRootPath: workspace.rootPath, sessionId };
  const path = await findByReading(fromGitBash(artifact.filePath));
  const lasts = !needsCopy(path, scope, workingDirectory);
  const ownRef = recoverSessionFileRefFromStoredPath(workspace.rootPath, sessionId, path);
  if (lasts && ownRef) return { ...input, filePath: ownRef };
  if (lasts && (await canPagesAlwaysOpen(path))) return { ...input, filePath: path };

  const imported = await sessionFileAttachmentService.importExternalSessionAttachment({
    ...scope,
    absolutePath: path,
    destination: 'downloads',
    // A corrected copy of what the user attached, for instance.
    name: splitStoredName(basename(path)).name,
  });
  if (imported.ok) return { ...input, filePath: imported.ref, ...(lasts && { originalPath: path }) };

  const { filePath, ...rest } = input;
  const { error, message } = imported;
  sessionLog.warn('Failed to import present_work_result file into session downloads', {
    sessionId,
    toolName,
    filePath,
    error,
    message,
  });
  return {
    ...rest,
    artifactStatus: 'import_failed',
    artifactError: error,
    artifactMessage: 'Could not save generated file to the session.',
  };
}
