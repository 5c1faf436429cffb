/*
 * Validates a workspace's automations, either from text that is not yet on disk or from the stored
 * file. The file route hands its text to the same content check, so both give the same findings.
 */
import { existsSync } from 'node:fs';
import { AutomationConfigFileSchema } from '@ostral/core/automations/automation-schema';
import { type ConfigValidationResult, toValidationResult } from '@ostral/core/config/validation-result';
import { validateFileText, validateJsonText } from '../config/json-validation';
import { AUTOMATIONS_CONFIG_FILE, getWorkspaceAutomationConfigPath } from '../workspaces/workspace-paths';

export function validateAutomationsContent(text: string): ConfigValidationResult {
  const { errors } = validateJsonText(text, AUTOMATIONS_CONFIG_FILE, AutomationConfigFileSchema);
  // This file's findings name its top level by the empty path.
  return toValidationResult(errors.map((error) => (error.path === 'root' ? { ...error, path: '' } : error)));
}

export function validateAutomationsConfig(workspaceRoot: string): ConfigValidationResult {
  const path = getWorkspaceAutomationConfigPath(workspaceRoot);
  // Having no automations file is valid and gives a result without findings.
  return existsSync(path)
    ? validateFileText(path, AUTOMATIONS_CONFIG_FILE, validateAutomationsContent)
    : toValidationResult();
}
