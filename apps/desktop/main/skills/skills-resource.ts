/*
 * Answers a window's requests to list and to delete the skills of a workspace. Parameters are
 * parsed before `answer` is entered, so a malformed request rejects outright instead of coming
 * back as a failed answer. Changes are announced by an invalidation, after which a window can ask
 * for the list again.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { SkillsResource } from '@ostral/contract/resources/skills';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { findFolder, isOutOfReach, WAKE_MS } from '@ostral/shared/files/folder-reach';
import { ipcLog } from '@ostral/shared/logging/logger';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { loadLibrarySkills } from '@ostral/shared/skills/load-library-skills';
import { deleteSkill } from '@ostral/shared/skills/skill-storage';
import { getWorkspaceSkillsPath } from '@ostral/shared/workspaces/workspace-paths';
import { z } from 'zod';
import { answer } from '../ipc/answer';
import type { ResourceHandlers } from '../ipc/handlers';
import { requireWorkspace } from '../ipc/require-workspace';
import { skillParams, workspaceParams } from './skill-params';

const listParams = workspaceParams.extend({ workingDirectory: z.string().optional() });

export function createSkillsHandler({
  broadcastInvalidation,
}: {
  broadcastInvalidation(resource: 'skills'): void;
}): ResourceHandlers<SkillsResource> {
  /** A window asks once for the list, which would lack those of a disk that only had to wake. */
  async function findLate(folder: string): Promise<void> {
    // Broadcasting only once the folder is within reach means the next list finds it there. If the
    // long wait was in vain, nothing has changed and nothing is sent.
    await findFolder(folder, WAKE_MS);
    if (!isOutOfReach(folder)) broadcastInvalidation('skills');
  }

  return {
    list: async (params) => {
      const { workspaceId, workingDirectory } = listParams.parse(params);
      return answer('Failed to load skills', 'retry', async () => {
        const workspace = getWorkspaceByNameOrId(workspaceId);
        const folder = workingDirectory && expandPath(workingDirectory);
        // The first wait holds up the answer, the long one does not: the list goes out with what
        // can be read now, and findLate follows up. Without a working directory both are skipped.
        if (folder) {
          await findFolder(folder);
          if (isOutOfReach(folder)) void findLate(folder);
        }
        if (workspace) return loadLibrarySkills(workspace.rootPath, workingDirectory);
        // An unknown workspace gives a logged error and an empty list, whereas delete goes through
        // requireWorkspace.
        ipcLog.error(`skills.list: Workspace not found: ${workspaceId}`);
        return [];
      });
    },

    delete: async (params) => {
      const { workspaceId, skillSlug } = skillParams.parse(params);
      return answer('Failed to delete skill', 'final', () => {
        const { rootPath } = requireWorkspace(workspaceId);
        deleteSkill(rootPath, skillSlug);
        // A removal that failed half-way has changed the list too.
        broadcastInvalidation('skills');
        // Success is judged by whether the folder is gone from disk, not by deleteSkill having
        // returned. The log line therefore appears only after a removal that took effect.
        if (existsSync(join(getWorkspaceSkillsPath(rootPath), skillSlug)))
          throw new Error('Failed to delete skill');
        ipcLog.info(`skills.delete: Deleted skill: ${skillSlug}`);
        return null;
      });
    },
  };
}
