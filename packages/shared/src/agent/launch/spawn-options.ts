/*
 * Assembles the options with which an engine process is launched for a session. buildSpawnOptions
 * starts from the shared defaults and lays the prompt, tools, plugins and settings over them, all
 * derived from one BackendConfig. Prompt, plugins and settings take the project from the same
 * helper, so they agree on which project the chat belongs to. A mini agent gets a prompt and a
 * tool list of its own in place of the claude_code preset; the other options are built the same
 * way for both kinds.
 */
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Options, SdkPluginConfig, Settings } from '@anthropic-ai/claude-agent-sdk';
import { getMiniAgentSystemPrompt } from '../../prompts/mini-agent-prompt';
import { getSystemPrompt, type SystemPromptOptions } from '../../prompts/system-prompt';
import { FIBER_TOOL_SPECS } from '../../session-tools/research/fiber-tool-specs';
import { readSessionToolGates } from '../../session-tools/tool-gates';
import { getConnectorSkillsDir } from '../../skills/connector-skills';
import { renderProjectSkills } from '../../skills/project-skills';
import { findProjectRoot, SHARED_PLUGIN_FOLDERS } from '../../skills/skill-roots';
import type { BackendConfig } from '../backend-config';
import { getDefaultOptions } from './default-options';
import { buildEngineSettings } from './engine-settings';
import { isMiniAgent, MINI_AGENT_TOOLS } from './mini-agent';

/** Tools of the engine whose effects no screen shows, or that stand in for something of the application's own. */
const UNWANTED_TOOLS = [
  'EnterPlanMode',
  'EnterWorktree',
  'ExitPlanMode',
  'ExitWorktree',
  'ListAgents',
  'ReportFindings',
  'SendUserFile',
  'ScheduleWakeup',
  'CronCreate',
  'CronDelete',
  'CronList',
  // On Windows without Git Bash. Nothing keeps what its commands write over, nor holds back what they would send.
  'PowerShell',
];

export function sessionDisallowedTools({
  codeModeEnabled,
  configured = [],
}: {
  codeModeEnabled?: boolean;
  configured?: string[];
}): string[] {
  // The configured names can only add to the list, never give back an unwanted tool. With code
  // mode on and `['Bash']` configured, the result is UNWANTED_TOOLS, then ToolSearch, then Bash.
  // Duplicates are kept.
  return [...UNWANTED_TOOLS, ...(codeModeEnabled ? ['ToolSearch'] : []), ...configured];
}

const projectRootOf = ({ workspace, session }: BackendConfig) =>
  findProjectRoot(workspace.rootPath, session?.workingDirectory);

/** These must stay the folders from which the skill loader names skills. */
export function uniqueLocalPlugins(config: BackendConfig): SdkPluginConfig[] {
  if (config.mcpMode === 'none') return [];
  // `||` rather than `??`, so that an empty HOME also falls back to homedir().
  const home = process.env.HOME || homedir();
  const project = projectRootOf(config);
  const optional = [
    getConnectorSkillsDir(),
    ...(project && project !== home ? renderProjectSkills(project) : []),
    ...SHARED_PLUGIN_FOLDERS.map((folder) => join(home, folder)),
  ];
  // The workspace root always comes first and is not tested for existence; an optional folder that
  // does not exist is dropped.
  const paths = [config.workspace.rootPath, ...optional.filter((path) => existsSync(path))];
  return paths.map((path) => ({ type: 'local', path }));
}

// The engine would otherwise record a conversation's first prompt and ignore the one given at a respawn.
const RENDER_AFRESH = { snapshot: false };

export function systemPromptOptions(config: BackendConfig): SystemPromptOptions {
  // `withheldTools` gets the configured names alone, without UNWANTED_TOOLS. With the research
  // gate closed, the prompt is given an empty list of research tools.
  return {
    workspaceRootPath: config.workspace.rootPath,
    debugMode: config.debugMode,
    workingDirectory: projectRootOf(config),
    advisorModel: config.session?.advisorModel,
    codeModeEnabled: config.codeModeEnabled,
    researchTools: readSessionToolGates().research ? FIBER_TOOL_SPECS : [],
    withheldTools: config.disallowedTools,
    extraSystemPromptSections: config.extraSystemPromptSections,
    onboardingNextStepsHint: config.onboardingNextStepsHint,
    writingStyles: config.writingStyles,
    teamMemories: config.getTeamMemories?.(),
  };
}

function systemPrompt(config: BackendConfig): Options['systemPrompt'] {
  // A plain string replaces the engine's whole prompt, whereas the preset below keeps it and adds
  // the application's text at its end.
  if (isMiniAgent(config)) return getMiniAgentSystemPrompt(config.workspace.rootPath);
  const append = getSystemPrompt(systemPromptOptions(config));
  return { type: 'preset', preset: 'claude_code', append, ...RENDER_AFRESH };
}

/**
 * Narrows `settings` to an object that is always present, so that callers can read it without a
 * check.
 */
export interface SpawnOptions extends Options {
  settings: Settings;
}

/** The options that are fixed for the life of an engine process. */
export function buildSpawnOptions(config: BackendConfig, serverFolders: string[]): SpawnOptions {
  // The defaults are spread first, so each key named below wins over them. The SDK wants
  // `allowDangerouslySkipPermissions` alongside the bypass mode. Without a handler, the key
  // `onElicitation` is absent rather than undefined.
  return {
    ...getDefaultOptions(config),
    systemPrompt: systemPrompt(config),
    includePartialMessages: true,
    tools: isMiniAgent(config) ? [...MINI_AGENT_TOOLS] : { type: 'preset', preset: 'claude_code' },
    permissionMode: 'bypassPermissions',
    allowDangerouslySkipPermissions: true,
    disallowedTools: sessionDisallowedTools({
      codeModeEnabled: config.codeModeEnabled,
      configured: config.disallowedTools,
    }),
    plugins: uniqueLocalPlugins(config),
    settings: buildEngineSettings(config, serverFolders, projectRootOf(config)),
    ...(config.onElicitation && { onElicitation: config.onElicitation }),
  };
}
