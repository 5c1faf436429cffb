import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { fail, ok } from '@ostral/contract/envelope';
import type { SkillsResource } from '@ostral/contract/resources/skills';
import { filterLibrarySkills } from '@ostral/core/skills/library-skills';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { ipcLog } from '@ostral/shared/logging/logger';
import { deleteSkill, loadAllSkills } from '@ostral/shared/skills/skill-storage';
import { getWorkspaceSkillsPath } from '@ostral/shared/workspaces/workspace-paths';
import { z } from 'zod';
import { failureMessage } from '../ipc/failure-message';
import type { ResourceHandlers } from '../ipc/handlers';
import { skillParams, workspaceParams } from './skill-params';

const listParams = workspaceParams.extend({ workingDirectory: z.string().optional() });

export function createSkillsHandler({
  broadcastInvalidation,
}: {
  broadcastInvalidation(resource: 'skills'): void;
}): ResourceHandlers<SkillsResource> {
  return {
    list: async (params) => {
      const { workspaceId, workingDirectory } = listParams.parse(params);
      try {
        const workspace = getWorkspaceByNameOrId(workspaceId);
        if (workspace) return ok(filterLibrarySkills(loadAllSkills(workspace.rootPath, workingDirectory)));
        ipcLog.error(`skills.list: Workspace not found: ${workspaceId}`);
        return ok([]);
      } catch (error) {
        return fail('internal', failureMessage(error, 'Failed to load skills'), { kind: 'retry' });
      }
    },

    delete: async (params) => {
      const { workspaceId, skillSlug } = skillParams.parse(params);
      const workspace = getWorkspaceByNameOrId(workspaceId);
      if (!workspace) return fail('resource_not_found', 'Workspace not found');

      deleteSkill(workspace.rootPath, skillSlug);
      // A removal that failed half-way has changed the list too.
      broadcastInvalidation('skills');
      if (existsSync(join(getWorkspaceSkillsPath(workspace.rootPath), skillSlug))) {
        return fail('internal', 'Failed to delete skill');
      }
      ipcLog.info(`skills.delete: Deleted skill: ${skillSlug}`);
      return ok(null);
    },
  };
}
