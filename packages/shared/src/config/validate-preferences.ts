/*
 * Checks the user's preferences file and returns its problems as a validation result. A missing
 * file gives a warning at once; otherwise the text goes through the schema, and the parsed data
 * through a check for values worth filling in.
 */
import { existsSync } from 'node:fs';
import {
  type ConfigValidationIssue,
  type ConfigValidationResult,
  toValidationResult,
  warningIssue,
} from '@ostral/core/config/validation-result';
import type { z } from 'zod';
import { getPreferencesPath } from './config-dir';
import { validateFileText, validateJsonText } from './json-validation';
import { userPreferencesSchema } from './preferences';

const FILE = 'preferences.json';

/**
 * Both gaps are warnings, since the preferences work without these values. The test is for falsy
 * values, so an empty string counts as not set.
 */
function checkCompleteness({
  name,
  timezone,
}: z.infer<typeof userPreferencesSchema>): ConfigValidationIssue[] {
  const issues: ConfigValidationIssue[] = [];
  if (!name)
    issues.push(
      warningIssue(FILE, 'name', 'User name is not set', 'Setting a name helps personalize agent responses'),
    );
  if (!timezone)
    issues.push(
      warningIssue(
        FILE,
        'timezone',
        'Timezone is not set',
        'Setting timezone helps with date/time formatting',
      ),
    );
  return issues;
}

export function validatePreferences(): ConfigValidationResult {
  const filePath = getPreferencesPath();
  // Tested before the read, so that a user who never saved preferences gets a warning and not an
  // error.
  if (!existsSync(filePath)) {
    return toValidationResult([warningIssue(FILE, '', 'Preferences file does not exist (using defaults)')]);
  }
  return validateFileText(
    filePath,
    FILE,
    (text) => validateJsonText(text, FILE, userPreferencesSchema, checkCompleteness),
    'Invalid JSON',
  );
}
