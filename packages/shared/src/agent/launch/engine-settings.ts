import type { Settings } from '@anthropic-ai/claude-agent-sdk';
import { loadStoredConfig } from '../../config/config-file';
import { isFolderThere } from '../../files/folder-reach';
import { isInGitRepository } from '../../files/git-repository';
import { getWorkspaceSessionsPath, getWorkspaceSkillsPath } from '../../workspaces/workspace-paths';
import type { BackendConfig } from '../backend-config';

/** Shell start-up files, the git configuration and the engine's own settings. */
const SENSITIVE_FILES = [
  '~/.bashrc',
  '~/.bash_profile',
  '~/.bash_login',
  '~/.profile',
  '~/.zshrc',
  '~/.zshenv',
  '~/.zprofile',
  '~/.zlogin',
  '~/.config/fish/**',
  '~/.gitconfig',
  '~/.config/git/**',
  '//**/.git/config',
  '//**/.git/hooks/**',
  '//**/.claude/settings.json',
  '//**/.claude/settings.local.json',
  '//**/sdk-config/settings.json',
];

/** As a pattern of the engine's, in which any character but a plain one might have a meaning of its own. */
const asPattern = (path: string) => path.replaceAll('\\', '/').replace(/[^\w/.:-]/g, '?');

/**
 * What strangers sent lies in the folders of chats and of imported workflows, and in those within a chosen folder, where
 * an applicant's papers may have been unpacked. Only in a repository do they hold instructions of its own.
 */
function listPlacesOfStrangers(workspaceRoot: string, projectRoot: string | undefined): string[] {
  const roots = [workspaceRoot, ...(loadStoredConfig()?.workspaces ?? []).map(({ rootPath }) => rootPath)];
  const folders = [...new Set(roots)].flatMap((root) => [
    getWorkspaceSessionsPath(root),
    getWorkspaceSkillsPath(root),
  ]);
  return [
    ...folders.map((folder) => `${asPattern(folder)}/**`),
    ...(projectRoot ? [`${asPattern(projectRoot)}/[^.]*/**`] : []),
  ];
}

/** Holds over the settings files, which a user or an agent may have edited. */
export function buildEngineSettings(
  { workspace }: Pick<BackendConfig, 'workspace'>,
  serverFolders: string[],
  projectRoot: string | undefined,
): Settings {
  const isProject = projectRoot !== undefined && isFolderThere(projectRoot) && isInGitRepository(projectRoot);
  return {
    // They add 7 kB to every request.
    includeGitInstructions: isProject,
    // Otherwise the agent of one chat can command that of another, which shows no trace of it.
    crossSessionInbound: 'refuse',
    // A user's "workflow" is a skill here. The engine takes the word as consent to start many agents.
    disableWorkflows: true,
    // They are for a command line, and cannot be called: `qualifySkillName` takes every skill for one of a plugin.
    disableBundledSkills: true,
    // The engine would take a CLAUDE.md there for instructions.
    claudeMdExcludes: listPlacesOfStrangers(workspace.rootPath, isProject ? undefined : projectRoot),
    // With permissions bypassed, the engine asks only where a rule says so. "Edit" covers every file tool.
    permissions: {
      // Named here, and not as an option of the launch, they offer the agent no skills, commands or agents of their own.
      additionalDirectories: serverFolders,
      ask: SENSITIVE_FILES.map((path) => `Edit(${path})`),
      // They answer "How do I…?" with the engine's own settings and shortcuts, which this application does not have.
      deny: ['Agent(claude-code-guide)', 'Agent(statusline-setup)'],
    },
  };
}
