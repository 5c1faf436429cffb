/*
 * Names the place of each file and folder of a workspace, so that readers and writers agree on the
 * layout. The functions that take a root only join paths: they neither create anything nor check
 * that it exists.
 */
import { join } from 'node:path';
import { getConfigDir } from '../config/config-dir';

/** Where workspace folders lie unless the configuration names another place. */
export const getDefaultWorkspacesDir = (): string => join(getConfigDir(), 'workspaces');

/**
 * The id itself becomes the folder name: w1 gives workspaces/w1, even if that workspace was
 * created in workspaces/sales. For such a workspace use its stored root path.
 */
export const getWorkspacePath = (workspaceId: string): string => join(getDefaultWorkspacesDir(), workspaceId);

export const AUTOMATIONS_CONFIG_FILE = 'automations.json';

export const getWorkspaceConfigPath = (root: string): string => join(root, 'config.json');
export const getWorkspaceConnectorsPath = (root: string): string => join(root, 'connectors');
export const getWorkspaceSessionsPath = (root: string): string => join(root, 'sessions');
export const getWorkspaceSkillsPath = (root: string): string => join(root, 'skills');
export const getWorkspaceCrmPath = (root: string): string => join(root, 'crm');
export const getWorkspaceAutomationConfigPath = (root: string): string => join(root, AUTOMATIONS_CONFIG_FILE);
export const getWorkspaceAutomationRunsPath = (root: string): string => join(root, 'automation-runs.jsonl');
export const getWorkspaceAutomationSchedulerStatePath = (root: string): string =>
  join(root, 'automation-scheduler-state.json');
