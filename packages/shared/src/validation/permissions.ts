/*
 * Checks permission files against the shared permissions schema, for the workspace and for folders
 * below its `sources`. The content check works on text alone; the file check adds the disk access
 * and treats absence as normal. The remaining functions choose paths and merge the results.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import {
  type ConfigValidationResult,
  mergeValidationResults,
  toValidationResult,
  warningIssue,
} from '@ostral/core/config/validation-result';
import { validateFileText, validateJsonText } from '../config/json-validation';
import { PermissionsConfigSchema } from '../config/permissions';
import { listFolders } from './validate-folders';

const PERMISSIONS_FILE = 'permissions.json';

export function validatePermissionsContent(text: string, file = PERMISSIONS_FILE): ConfigValidationResult {
  return validateJsonText(text, file, PermissionsConfigSchema);
}

/**
 * `path` is what gets read, while `file` is the name that findings show. The closure passes `file`
 * on, since the content check would otherwise report its default name.
 */
export function validatePermissionsFile(path: string, file: string): ConfigValidationResult {
  if (existsSync(path)) return validateFileText(path, file, (text) => validatePermissionsContent(text, file));
  return toValidationResult([warningIssue(file, '', 'Permissions file does not exist (using defaults)')]);
}

export function validateWorkspacePermissions(workspaceRoot: string): ConfigValidationResult {
  return validatePermissionsFile(join(workspaceRoot, PERMISSIONS_FILE), PERMISSIONS_FILE);
}

export function validateSourcePermissions(workspaceRoot: string, slug: string): ConfigValidationResult {
  const file = `sources/${slug}/${PERMISSIONS_FILE}`;
  return validatePermissionsFile(join(workspaceRoot, file), file);
}

export function validateAllPermissions(workspaceRoot: string): ConfigValidationResult {
  // `listFolders` returns an empty list for an absent parent, which leaves just the workspace's
  // own result.
  return mergeValidationResults([
    validateWorkspacePermissions(workspaceRoot),
    ...listFolders(join(workspaceRoot, 'sources')).map((slug) =>
      validateSourcePermissions(workspaceRoot, slug),
    ),
  ]);
}
