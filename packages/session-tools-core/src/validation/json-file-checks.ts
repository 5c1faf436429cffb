/*
 * Checks configuration files without a host's validators, by reading each from disk, parsing it
 * and looking for its required top-level fields. Faults are gathered as issues, which
 * `resultOfErrors` turns into a result without warnings. Nothing is cached, so each call sees the
 * files as they are then.
 */
import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isRecord } from '@ostral/core/json/is-record';
import { safeJsonParse } from '@ostral/core/json/safe-json-parse';
import type { ConfigValidators } from '../session-tool-context';
import { resultOfErrors, type ValidationIssue } from './validation-result';

/**
 * Failures come back as values, which lets `validateAll` go on to the other files after a bad one.
 */
function readJsonFile(path: string): { success: true; data: unknown } | { success: false; error: string } {
  if (!existsSync(path)) return { success: false, error: 'File not found' };
  try {
    return { success: true, data: safeJsonParse(readFileSync(path, 'utf8')) };
  } catch (error) {
    return { success: false, error: `Invalid JSON: ${toErrorMessage(error)}` };
  }
}

/**
 * An unreadable file gives one issue under its path; a readable one gives an issue for each
 * missing field, under the field's name. With no required fields, parsing is the whole check.
 */
function findFileFaults(path: string, requiredFields: readonly string[] = []): ValidationIssue[] {
  const file = readJsonFile(path);
  if (!file.success)
    return [{ path, message: file.error, suggestion: 'Check file exists and contains valid JSON' }];
  const { data } = file;
  // `isRecord` goes first because `in` throws on null and on primitives. Presence is enough: a
  // field that holds null passes.
  return requiredFields
    .filter((field) => !(isRecord(data) && field in data))
    .map((field) => ({ path: field, message: `Missing required field: ${field}` }));
}

const inConfigFolder = (...segments: string[]) => join(homedir(), '.ostral', ...segments);
/**
 * A function rather than a value, so that the file is read at each validation and not once at
 * import.
 */
const configFaults = () => findFileFaults(inConfigFolder('config.json'), ['workspaces']);
const preferencesFaults = () => findFileFaults(inConfigFolder('preferences.json'));

/** For a host that brings no validators: each file must be JSON and hold its required fields. */
export const JSON_FILE_CHECKS: ConfigValidators = {
  validateConfig: () => resultOfErrors(configFaults()),
  validatePreferences: () => resultOfErrors(preferencesFaults()),
  validatePermissions: (workspacePath) =>
    resultOfErrors(findFileFaults(join(workspacePath, 'permissions.json'))),
  validateToolIcons: () =>
    resultOfErrors(findFileFaults(inConfigFolder('tool-icons', 'tool-icons.json'), ['version', 'tools'])),
  validateAll(workspacePath) {
    const automations = join(workspacePath, 'automations.json');
    // Automations are optional, so an absent file is no fault here, whereas absent preferences
    // are.
    const automationsFaults = existsSync(automations)
      ? findFileFaults(automations, ['version', 'automations'])
      : [];
    return resultOfErrors([...configFaults(), ...preferencesFaults(), ...automationsFaults]);
  },
};
