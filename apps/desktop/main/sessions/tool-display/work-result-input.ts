import { isAbsolute } from 'node:path';
import { parseWorkResultToolCall } from '@ostral/core/work-results/work-result';
import { sessionLog } from '@ostral/shared/logging/logger';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { getWorkspaceCrmPath } from '@ostral/shared/workspaces/workspace-paths';
import {
  recoverSessionFileRefFromStoredPath,
  sessionFileAttachmentService,
} from '../../attachments/session-file-attachment-service';
import type { SessionInstance } from '../session-instance';

/**
 * Copies a deliverable that the agent names by an absolute path into the session, and points the input at the copy. A
 * saved table stays where it is, since later chats go on with it.
 */
export async function normalizePresentWorkResultArtifactInput(
  session: SessionInstance,
  toolName: string,
  input: Record<string, unknown>,
): Promise<Record<string, unknown>> {
  const artifact = parseWorkResultToolCall(toolName, input);
  if (artifact?.variant !== 'file' || !isAbsolute(artifact.filePath)) return input;

  const { workspace, id: sessionId } = session;
  const ownRef = recoverSessionFileRefFromStoredPath(workspace.rootPath, sessionId, artifact.filePath);
  // The user would have two files, and edit the one that the agent does not know of.
  if (ownRef?.startsWith('downloads/')) return { ...input, filePath: ownRef };
  if (pathStartsWith(artifact.filePath, getWorkspaceCrmPath(workspace.rootPath))) return input;

  const imported = await sessionFileAttachmentService.importExternalSessionAttachment({
    workspaceRootPath: workspace.rootPath,
    sessionId,
    absolutePath: artifact.filePath,
    destination: 'downloads',
  });
  if (imported.ok) return { ...input, filePath: imported.ref };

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
