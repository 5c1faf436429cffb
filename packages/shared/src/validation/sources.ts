/*
 * Checks the settings of connected sources, given as a parsed value, as text, or as a folder on
 * disk. The folder check reads the JSON itself and passes the value to the schema check, then adds
 * a warning if the guide is absent. The check of all sources repeats this for each connector
 * folder and merges the results.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import {
  type ConfigValidationResult,
  errorIssue,
  mergeValidationResults,
  toValidationResult,
  warningIssue,
} from '@ostral/core/config/validation-result';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { schemaIssues, validateJsonText } from '../config/json-validation';
import { readJsonFileSync } from '../files/read-json';
import { getWorkspaceConnectorsPath } from '../workspaces/workspace-paths';
import { ConnectorConfigSchema } from './connector-schema';
import { validateFolders } from './validate-folders';

export function validateSourceConfig(value: unknown): ConfigValidationResult {
  const { error } = ConnectorConfigSchema.safeParse(value);
  // `error` is undefined for a value that fits, and the result is then built without issues.
  return toValidationResult(error && schemaIssues('config.json', error));
}

export function validateSourceConfigContent(text: string): ConfigValidationResult {
  return validateJsonText(text, 'config.json', ConnectorConfigSchema);
}

/** Checks "connectors/<slug>". Findings call that folder "sources/<slug>", as the agent's tools do. */
export function validateSource(workspaceRoot: string, slug: string): ConfigValidationResult {
  const folder = join(getWorkspaceConnectorsPath(workspaceRoot), slug);
  const configPath = join(folder, 'config.json');
  // Shared by the three early exits below, each of which leaves nothing for the schema to check.
  const invalid = (message: string, suggestion?: string) =>
    toValidationResult([errorIssue(`sources/${slug}/config.json`, '', message, suggestion)]);

  if (!existsSync(folder)) return invalid(`Source folder '${slug}' does not exist`);
  if (!existsSync(configPath))
    return invalid('config.json not found', 'Create a config.json file in the source folder');
  let config: unknown;
  try {
    // Anything thrown while reading is reported as invalid JSON, so a bad file becomes a finding
    // and does not stop the check of the other sources.
    config = readJsonFileSync(configPath);
  } catch (error) {
    return invalid(`Invalid JSON: ${toErrorMessage(error)}`);
  }

  const result = validateSourceConfig(config);
  if (existsSync(join(folder, 'guide.md'))) return result;
  const noGuide = warningIssue(
    `sources/${slug}/guide.md`,
    '',
    'guide.md not found (recommended for usage guidelines)',
  );
  // Merged rather than returned alone, so the schema's findings are kept next to the guide
  // warning.
  return mergeValidationResults([result, toValidationResult([noGuide])]);
}

export function validateAllSources(workspaceRoot: string): ConfigValidationResult {
  return validateFolders(getWorkspaceConnectorsPath(workspaceRoot), 'Sources', (slug) =>
    validateSource(workspaceRoot, slug),
  );
}
