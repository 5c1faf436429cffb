import { existsSync, writeFileSync } from 'node:fs';
import { fail, ok } from '@ostral/contract/envelope';
import type { SkillsRpc } from '@ostral/contract/rpc/skills';
import type { DialogsFacet } from '@ostral/host/facets/dialogs';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { ipcLog } from '@ostral/shared/logging/logger';
import { type CommandRunner, runCommand } from '@ostral/shared/process/command-runner';
import { loadSkillBySlug } from '@ostral/shared/skills/skill-storage';
import {
  findSkillFileEntry,
  pickTokenPicture,
  prepareSkillForExport,
  readWorkflowFiles,
} from '@ostral/shared/skills/workflow-export';
import { installWorkflows } from '@ostral/shared/skills/workflow-import';
import { packWorkflowToken, unpackWorkflowToken } from '@ostral/shared/skills/workflow-token';
import { loadWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import { z } from 'zod';
import { failureMessage } from '../ipc/failure-message';
import type { Handlers } from '../ipc/handlers';
import { hideFileExtension } from './hide-file-extension';
import { skillParams, workspaceParams } from './skill-params';

interface SkillsRpcDeps {
  dialogs: Pick<DialogsFacet, 'saveFile'>;
  getFocusedWindowId(): number | undefined;
  broadcastInvalidation(resource: 'skills'): void;
  platform?: NodeJS.Platform;
  run?: CommandRunner;
}

const exportParams = skillParams.extend({ skillName: z.string().min(1).optional() });
const importParams = workspaceParams.extend({ pngBase64: z.string().min(1) });

function retryableFailure(logLine: string, error: unknown, fallback: string) {
  const message = failureMessage(error, fallback);
  ipcLog.error(logLine, message);
  return fail('internal', message, { kind: 'retry' });
}

function packSkill(workspaceRoot: string, slug: string) {
  const skill = loadSkillBySlug(
    workspaceRoot,
    slug,
    loadWorkspaceConfig(workspaceRoot)?.defaults?.workingDirectory,
  );
  if (!skill) return fail('resource_not_found', `Workflow not found: ${slug}`);
  if (!existsSync(skill.path))
    return fail('resource_not_found', `Workflow directory missing on disk: ${slug}`);
  try {
    const files = readWorkflowFiles(skill.path);
    if (!findSkillFileEntry(files)) return fail('input_invalid', 'Workflow has no SKILL.md');
    return ok(packWorkflowToken(pickTokenPicture(), [{ slug, files: prepareSkillForExport(files) }]));
  } catch (error) {
    return retryableFailure('skills.exportToken: pack failed', error, 'Failed to pack workflow token');
  }
}

export function createSkillsRpcs({
  dialogs,
  getFocusedWindowId,
  broadcastInvalidation,
  platform = process.platform,
  run = runCommand,
}: SkillsRpcDeps): Handlers<SkillsRpc> {
  return {
    'skills.exportToken': async (params) => {
      const { workspaceId, skillSlug, skillName = skillSlug } = exportParams.parse(params);
      const workspace = getWorkspaceByNameOrId(workspaceId);
      if (!workspace) return fail('resource_not_found', 'Workspace not found');
      const token = packSkill(workspace.rootPath, skillSlug);
      if (!token.ok) return token;

      const path = await dialogs.saveFile({
        parentId: getFocusedWindowId(),
        title: 'Save Workflow Token',
        // A slash in the name would point the dialog at another folder.
        defaultPath: `${skillName.replace(/[/\\]/g, '-')}.png`,
        filters: [{ name: 'PNG Image', extensions: ['png'] }],
      });
      if (!path) return ok({ saved: false });
      try {
        writeFileSync(path, token.data);
      } catch (error) {
        return retryableFailure('skills.exportToken: write failed', error, 'Failed to write token file');
      }
      if (platform === 'darwin') await hideFileExtension(run, path);
      return ok({ saved: true, path });
    },

    'skills.importToken': async (params) => {
      const { workspaceId, pngBase64 } = importParams.parse(params);
      const workspace = getWorkspaceByNameOrId(workspaceId);
      if (!workspace) return fail('resource_not_found', 'Workspace not found');
      const token = unpackWorkflowToken(Buffer.from(pngBase64, 'base64'));
      if (!token.ok) return fail('input_invalid', token.message);

      try {
        const imported = installWorkflows(workspace.rootPath, token.workflows);
        broadcastInvalidation('skills');
        ipcLog.info(`skills.importToken: imported ${imported.length} workflow(s)`);
        return ok({ imported });
      } catch (error) {
        return retryableFailure(
          'skills.importToken: write failed',
          error,
          'Failed to write imported workflow files',
        );
      }
    },
  };
}
