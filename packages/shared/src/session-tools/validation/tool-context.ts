/*
 * Ties the validation handlers of the core package to this application's file access, validators
 * and skill rules. Building the context reads nothing; files are touched once a handler calls one
 * of its functions.
 */
import { existsSync, readFileSync } from 'node:fs';
import type { SessionToolContext } from '@ostral/session-tools-core/session-tool-context';
import { validateConfig } from '../../config/validate-config';
import { validatePreferences } from '../../config/validate-preferences';
import { validateToolIcons } from '../../config/validate-tool-icons';
import { findSkillFaults, findSkillWarnings, findSlugFaults } from '../../skills/strict-skill-check';
import { validateAllPermissions } from '../../validation/permissions';
import { validateAll } from '../../validation/validate-all';

/**
 * `readFile` throws on a missing file, so a handler can ask `exists` first.
 */
export function createClaudeContext(workspacePath: string): SessionToolContext {
  return {
    workspacePath,
    fs: { exists: existsSync, readFile: (path) => readFileSync(path, 'utf8') },
    validators: {
      validateConfig,
      validatePreferences,
      validatePermissions: validateAllPermissions,
      validateToolIcons,
      // The handler's single root fills both parameters.
      validateAll: (root) => validateAll(root, root),
    },
    skillRules: { findSlugFaults, findSkillFaults, findSkillWarnings },
  };
}
