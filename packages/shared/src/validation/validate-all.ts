/*
 * Runs the separate validators and merges their findings into one result. The application's own
 * files are checked on each call, while a root that is not given skips its part.
 */
import { type ConfigValidationResult, mergeValidationResults } from '@ostral/core/config/validation-result';
import { validateConfig } from '../config/validate-config';
import { validatePreferences } from '../config/validate-preferences';
import { validateToolIcons } from '../config/validate-tool-icons';
import { validateAutomationsConfig } from './automations';
import { validateLabels } from './labels';
import { validateAllPermissions } from './permissions';
import { validateAllSkills } from './skills';
import { validateAllSources } from './sources';

/**
 * Each entry is called with the workspace root alone. Sources are left out because they have a
 * root of their own, which may differ.
 */
const WORKSPACE_VALIDATORS = [
  validateAllSkills,
  validateLabels,
  validateAutomationsConfig,
  validateAllPermissions,
];

/** The application's files, then the sources of `sourcesRoot`, then the files of `workspaceRoot`. */
export function validateAll(sourcesRoot?: string, workspaceRoot?: string): ConfigValidationResult {
  return mergeValidationResults([
    validateConfig(),
    validatePreferences(),
    validateToolIcons(),
    ...(sourcesRoot ? [validateAllSources(sourcesRoot)] : []),
    ...(workspaceRoot ? WORKSPACE_VALIDATORS.map((validate) => validate(workspaceRoot)) : []),
  ]);
}
