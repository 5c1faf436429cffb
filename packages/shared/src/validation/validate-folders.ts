import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import {
  type ConfigValidationResult,
  mergeValidationResults,
  toValidationResult,
  warningIssue,
} from '@ostral/core/config/validation-result';

/** The entries that are folders or links to folders. */
export function listFolders(parent: string): string[] {
  if (!existsSync(parent)) return [];
  return readdirSync(parent).filter((name) =>
    statSync(join(parent, name), { throwIfNoEntry: false })?.isDirectory(),
  );
}

/** Checks every source or every skill; having none is only a warning. */
export function validateFolders(
  parent: string,
  kind: 'Sources' | 'Skills',
  validate: (slug: string) => ConfigValidationResult,
): ConfigValidationResult {
  const slugs = listFolders(parent);
  if (slugs.length > 0) return mergeValidationResults(slugs.map(validate));
  const noun = kind.toLowerCase();
  const message = existsSync(parent)
    ? `No ${noun} configured`
    : `${kind} directory does not exist (no ${noun} configured)`;
  return toValidationResult([warningIssue(`${noun}/`, '', message)]);
}
