import type { ValidationIssue, ValidationResult } from './validation/validation-result';

export interface ConfigValidators {
  validateConfig(): ValidationResult;
  validatePreferences(): ValidationResult;
  validatePermissions(workspacePath: string): ValidationResult;
  validateToolIcons(): ValidationResult;
  validateAll(workspacePath: string): ValidationResult;
}

/** What the handlers need of their host. */
export interface SessionToolContext {
  workspacePath: string;
  fs: { exists(path: string): boolean; readFile(path: string): string };
  /** Without them, the files are only checked for being JSON with their required fields. */
  validators?: ConfigValidators;
  /** The rules by which the host itself judges a skill, so that the tool can never disagree with it. */
  skillRules: {
    findSlugFaults(slug: string): ValidationIssue[];
    findSkillFaults(text: string, slug: string): ValidationIssue[];
    findSkillWarnings(text: string): ValidationIssue[];
  };
}
