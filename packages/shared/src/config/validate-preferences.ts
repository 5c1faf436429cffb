import { existsSync } from 'node:fs';
import {
  type ConfigValidationIssue,
  type ConfigValidationResult,
  toValidationResult,
  warningIssue,
} from '@ostral/core/config/validation-result';
import { z } from 'zod';
import { getPreferencesPath } from './config-dir';
import { validateFileText, validateJsonText } from './json-validation';

const FILE = 'preferences.json';

const optionalText = z.string().optional();

const UserPreferencesSchema = z.object({
  name: optionalText,
  timezone: optionalText,
  location: z.object({ city: optionalText, region: optionalText, country: optionalText }).optional(),
  language: optionalText,
  notes: optionalText,
  updatedAt: z.int().min(0).optional(),
});

function checkCompleteness({
  name,
  timezone,
}: z.infer<typeof UserPreferencesSchema>): ConfigValidationIssue[] {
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
  if (!existsSync(filePath)) {
    return toValidationResult([warningIssue(FILE, '', 'Preferences file does not exist (using defaults)')]);
  }
  return validateFileText(
    filePath,
    FILE,
    (text) => validateJsonText(text, FILE, UserPreferencesSchema, checkCompleteness),
    'Invalid JSON',
  );
}
