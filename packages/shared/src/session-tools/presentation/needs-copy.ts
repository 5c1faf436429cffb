import { join } from 'node:path';
import { pathStartsWith } from '../../paths/compare-paths';
import { isTemporaryFile } from '../../paths/temporary-files';
import { getSessionPath } from '../../sessions/session-paths';
import type { SessionToolScope } from '../tool-family';

/**
 * Whether a result does not last where it is: in a temporary folder, or as a changed copy of what the user attached. Of
 * any other a copy would be a second file, in which the user's corrections are lost to everybody else.
 */
export function needsCopy(
  path: string,
  { workspaceRootPath, sessionId }: Pick<SessionToolScope, 'workspaceRootPath' | 'sessionId'>,
  workingDirectory: string | undefined,
): boolean {
  const attached = join(getSessionPath(workspaceRootPath, sessionId), 'attachments');
  return (
    pathStartsWith(path, attached) ||
    isTemporaryFile(path, [workspaceRootPath, workingDirectory ?? []].flat())
  );
}
