/*
 * Recognises configuration files by their path and checks new text for them with the validator of
 * their kind. Detection turns a path into a type, a slug and a relative path, and validation takes
 * that object back to choose the check. Workspace files and the app's own files have separate
 * pattern tables but share one matching routine.
 */
import type { ConfigValidationResult } from '@ostral/core/config/validation-result';
import { getConfigDir } from '../config/config-dir';
import { validateToolIconsContent } from '../config/validate-tool-icons';
import { validateAutomationsContent } from './automations';
import { validateLabelsContent } from './labels';
import { validatePermissionsContent } from './permissions';
import { validateSkillContent } from './skills';
import { validateSourceConfigContent } from './sources';

export interface ConfigFileDetection {
  type: 'source' | 'skill' | 'labels' | 'automations' | 'permissions' | 'tool-icons';
  slug?: string;
  /** The path below the workspace or the configuration folder. */
  displayFile: string;
}

type FilePatterns = [ConfigFileDetection['type'], RegExp][];

/**
 * The patterns are anchored at both ends and a slug is a single segment, so "skills/a/SKILL.md"
 * matches and "skills/a/b/SKILL.md" does not. The first group, where there is one, is the slug.
 */
const WORKSPACE_FILES: FilePatterns = [
  ['source', /^sources\/([^/]+)\/config\.json$/],
  ['skill', /^skills\/([^/]+)\/SKILL\.md$/],
  ['labels', /^labels\/config\.json$/],
  ['automations', /^automations\.json$/],
  // Tools are blocked from all three places, and a broken file would unblock them.
  ['permissions', /^(?:(?:sources|connectors)\/([^/]+)\/)?permissions\.json$/],
];
const APP_FILES: FilePatterns = [['tool-icons', /^tool-icons\/tool-icons\.json$/]];

function detect(filePath: string, root: string, patterns: FilePatterns): ConfigFileDetection | null {
  const path = filePath.replaceAll('\\', '/');
  // The root ends in exactly one slash, whether or not it came with one. Without it,
  // "/work/team2/automations.json" would count as lying inside "/work/team".
  const prefix = root.replaceAll('\\', '/').replace(/\/?$/, '/');
  if (!path.startsWith(prefix)) return null;
  const displayFile = path.slice(prefix.length);
  for (const [type, pattern] of patterns) {
    const match = pattern.exec(displayFile);
    // The slug is undefined for patterns without a group and for the permissions file at the
    // workspace's top level.
    if (match) return { type, slug: match[1], displayFile };
  }
  return null;
}

/** Compares texts only: resolve the path first. */
export function detectConfigFileType(filePath: string, workspaceRoot: string): ConfigFileDetection | null {
  return detect(filePath, workspaceRoot, WORKSPACE_FILES);
}

export function detectAppConfigFileType(filePath: string): ConfigFileDetection | null {
  return detect(filePath, getConfigDir(), APP_FILES);
}

/** Checks the text that a detected file is about to get. */
export function validateConfigFileContent(
  { type, slug = 'unknown', displayFile }: ConfigFileDetection,
  text: string,
): ConfigValidationResult {
  switch (type) {
    case 'source':
      return validateSourceConfigContent(text);
    case 'skill':
      // The slug is needed here because a skill is checked together with its folder's name.
      return validateSkillContent(text, slug);
    case 'labels':
      return validateLabelsContent(text);
    case 'permissions':
      // The three permissions locations share one type, so the relative path tells the validator
      // which file it has.
      return validatePermissionsContent(text, displayFile);
    case 'tool-icons':
      return validateToolIconsContent(text);
    case 'automations':
      return validateAutomationsContent(text);
  }
}
