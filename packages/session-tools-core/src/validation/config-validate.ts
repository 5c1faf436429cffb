/*
 * Answers a request to validate one configuration target with a readable report. The target's name
 * picks a validator method, which is run on the host's validators or, without them, on the plain
 * JSON checks. Only an unknown target or a thrown error gives an error response.
 */
import { join } from 'node:path';
import type { ConfigValidators, SessionToolContext } from '../session-tool-context';
import { errorResponse, failureResponse, successResponse, type ToolResponse } from '../tool-response';
import { JSON_FILE_CHECKS } from './json-file-checks';
import { formatValidationResult } from './validation-result';

/**
 * A `Map` has no inherited keys, so a target such as "constructor" is unknown here.
 */
const VALIDATORS_BY_TARGET = new Map<string, keyof ConfigValidators>([
  ['config', 'validateConfig'],
  ['preferences', 'validatePreferences'],
  ['permissions', 'validatePermissions'],
  ['tool-icons', 'validateToolIcons'],
  ['all', 'validateAll'],
]);

/** An invalid configuration is still a successful call: the failure is in the report. */
export async function handleConfigValidate(
  { workspacePath, fs, validators }: SessionToolContext,
  { target }: { target: string },
): Promise<ToolResponse> {
  const validator = VALIDATORS_BY_TARGET.get(target);
  if (!validator)
    return errorResponse(
      `Unknown validation target: ${target}. Valid targets: ${[...VALIDATORS_BY_TARGET.keys()].join(', ')}`,
    );
  // The JSON checks would report the absent file as an error, so this has to come before them.
  if (!validators && target === 'permissions' && !fs.exists(join(workspacePath, 'permissions.json'))) {
    return successResponse('✓ No workspace permissions.json (using defaults)');
  }
  try {
    // Called as a member of its object, so that a host's validator keeps its `this`.
    return successResponse(
      formatValidationResult((validators ?? JSON_FILE_CHECKS)[validator](workspacePath)),
    );
  } catch (error) {
    return failureResponse('Config validation failed', error);
  }
}
