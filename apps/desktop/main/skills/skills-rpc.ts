/*
 * Exports a workflow as a PNG that carries its files, and imports such a picture again. Export
 * runs from packSkill through the save dialog to the disk; import unpacks the token, installs what
 * it holds and then tells the windows that the skills changed. Expected problems are thrown as a
 * Refusal with its own code and message, inside `answer`, which turns what is thrown into a failed
 * answer.
 */
import { existsSync } from 'node:fs';
import type { SkillsRpc } from '@ostral/contract/rpc/skills';
import { toStorableFileName } from '@ostral/core/files/storable-file-name';
import type { DialogsFacet } from '@ostral/host/facets/dialogs';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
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
import { answer } from '../ipc/answer';
import type { Handlers } from '../ipc/handlers';
import { Refusal } from '../ipc/refusal';
import { requireWorkspace } from '../ipc/require-workspace';
import { hideFileExtension } from './hide-file-extension';
import { skillParams, workspaceParams } from './skill-params';

/**
 * The last two may be left out, in which case the platform of the process and the real command
 * runner are used.
 */
interface SkillsRpcDeps {
  dialogs: Pick<DialogsFacet, 'saveFile'>;
  getFocusedWindowId(): number | undefined;
  broadcastInvalidation(resource: 'skills'): void;
  platform?: NodeJS.Platform;
  run?: CommandRunner;
}

/**
 * The name serves only to suggest a file name. The skill itself is found by its slug.
 */
const exportParams = skillParams.extend({ skillName: z.string().min(1).optional() });
const importParams = workspaceParams.extend({ pngBase64: z.string().min(1) });

/**
 * The workspace's default working directory is passed along for the lookup, and may be undefined.
 * The returned file list leaves out the skill file, so it names just what travels along with it,
 * such as `refs/a.bin`.
 */
function packSkill(workspaceRoot: string, slug: string) {
  const skill = loadSkillBySlug(
    workspaceRoot,
    slug,
    loadWorkspaceConfig(workspaceRoot)?.defaults?.workingDirectory,
  );
  if (!skill) throw new Refusal('resource_not_found', `Workflow not found: ${slug}`);
  // The lookup can give a skill whose folder is not on disk, which is refused here before its
  // files are read.
  if (!existsSync(skill.path))
    throw new Refusal('resource_not_found', `Workflow directory missing on disk: ${slug}`);
  const files = readWorkflowFiles(skill.path);
  const skillFile = findSkillFileEntry(files);
  if (!skillFile) throw new Refusal('input_invalid', 'Workflow has no SKILL.md');
  return {
    token: packWorkflowToken(pickTokenPicture(), [{ slug, files: prepareSkillForExport(files) }]),
    files: [...files.keys()].filter((path) => path !== skillFile[0]),
  };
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
      return answer('Failed to export workflow', 'retry', async () => {
        // Packing comes before the dialog, so a workflow that cannot be exported is refused before
        // the user has picked a place for it.
        const { token, files } = packSkill(requireWorkspace(workspaceId).rootPath, skillSlug);
        const chosen = await dialogs.saveFile({
          parentId: getFocusedWindowId(),
          title: 'Save Workflow Token',
          defaultPath: toStorableFileName(`${skillName}.png`),
          filters: [{ name: 'PNG Image', extensions: ['png'] }],
        });
        // Closing the dialog without a choice is a normal outcome, not a failure.
        if (!chosen) return { saved: false };
        // Not every save dialog adds the ending, and the library accepts no token without it.
        const path = /\.png$/i.test(chosen) || existsSync(`${chosen}.png`) ? chosen : `${chosen}.png`;
        // By now `token` has become `token.png`, while `token.PNG` is kept as it is. If
        // `token.png` already exists, the bare name stays, since the dialog asked about `token`
        // and a file the user never named would be overwritten.
        atomicWriteFileSync(path, token);
        // Needs the file to exist, so it follows the write. It catches its own errors, so the
        // export counts as saved either way.
        if (platform === 'darwin') await hideFileExtension(run, path);
        return { saved: true, path, files };
      });
    },

    'skills.importToken': async (params) => {
      const { workspaceId, pngBase64 } = importParams.parse(params);
      return answer('Failed to import workflow', 'retry', () => {
        const { rootPath } = requireWorkspace(workspaceId);
        // Buffer.from skips characters that are not base64 instead of throwing, so it is left to
        // unpackWorkflowToken to turn down a damaged token.
        const token = unpackWorkflowToken(Buffer.from(pngBase64, 'base64'));
        if (!token.ok) throw new Refusal('input_invalid', token.message);
        const imported = installWorkflows(rootPath, token.workflows);
        // Reached only when the installation did not throw, so a rejected token causes no reload.
        broadcastInvalidation('skills');
        ipcLog.info(`skills.importToken: imported ${imported.length} workflow(s)`);
        return { imported };
      });
    },
  };
}
