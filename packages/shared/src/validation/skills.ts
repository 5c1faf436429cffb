/*
 * Checks skills at three levels: the text of one SKILL.md, one skill folder on disk, and all
 * folders together. The folder check hands the text to the content check and then looks for an
 * icon, whose absence is only a warning. The check of all skills runs the folder check per slug
 * and folds repeated icon warnings into one.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import {
  type ConfigValidationResult,
  errorIssue,
  toValidationResult,
  warningIssue,
} from '@ostral/core/config/validation-result';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isRecord } from '@ostral/core/json/is-record';
import { INVALID_SLUG_MESSAGE, SLUG_PATTERN, STRICT_SLUG_PATTERN } from '@ostral/core/skills/skill-slug';
import { slugify } from '@ostral/core/text/slugify';
import { validateIconValue } from '../config/icon-values';
import { schemaIssues, validateFileText } from '../config/json-validation';
import { DOC_REFS } from '../docs/docs';
import { type FrontMatterDocument, parseFrontMatter } from '../front-matter/front-matter';
import { skillMetadataSchema } from '../skills/skill-metadata';
import { EMPTY_SKILL_FAULT } from '../skills/strict-skill-check';
import { getWorkspaceSkillsPath } from '../workspaces/workspace-paths';
import { validateFolders } from './validate-folders';

const MISSING_ICON = 'No icon found';
const ICON_FILES = ['icon.svg', 'icon.png', 'icon.jpg', 'icon.jpeg'];

export function validateSkillContent(text: string, slug: string): ConfigValidationResult {
  const file = `skills/${slug}/SKILL.md`;
  let document: FrontMatterDocument;
  try {
    // Front matter that cannot be parsed ends the check here, so a bad folder name is not reported
    // alongside it.
    document = parseFrontMatter(text);
  } catch (error) {
    const message = `Invalid YAML frontmatter: ${toErrorMessage(error)}`;
    return toValidationResult([
      errorIssue(file, 'frontmatter', message, `See ${DOC_REFS.skills} for SKILL.md format reference`),
    ]);
  }

  const metadata = skillMetadataSchema.safeParse(document.data);
  // Schema issues are collected rather than returned, so that one run can also report the slug,
  // the `previewId` and an empty body.
  const errors = metadata.error ? schemaIssues(file, metadata.error) : [];
  if (!SLUG_PATTERN.test(slug)) {
    // The fixed name steps in when `slugify` leaves nothing of the folder name.
    const suggestion = `Rename folder to '${slugify(slug) || 'valid-slug-name'}'`;
    // Put in front, so the folder name is reported before the problems inside the file.
    errors.unshift(errorIssue(`skills/${slug}`, 'slug', INVALID_SLUG_MESSAGE, suggestion));
  }
  // `data` is undefined when the schema failed, so `previewId` is checked here only for otherwise
  // valid metadata.
  const previewId = metadata.data?.previewId;
  if (previewId && !STRICT_SLUG_PATTERN.test(previewId)) {
    const suggestion = "Use lowercase letters, numbers, and hyphens for 'previewId' (e.g., 'meeting-prep')";
    errors.push(errorIssue(file, 'previewId', `Invalid 'previewId' value: ${previewId}`, suggestion));
  }
  if (!document.body.trim()) errors.push({ file, severity: 'error', ...EMPTY_SKILL_FAULT });
  return toValidationResult(errors);
}

export function validateSkill(workspaceRoot: string, slug: string): ConfigValidationResult {
  const folder = join(getWorkspaceSkillsPath(workspaceRoot), slug);
  const skillPath = join(folder, 'SKILL.md');
  const file = `skills/${slug}/SKILL.md`;
  // The folder is tested before the file, so that a mistyped slug is not reported as a missing
  // SKILL.md.
  if (!existsSync(folder)) {
    return toValidationResult([errorIssue(`skills/${slug}`, '', `Skill folder '${slug}' does not exist`)]);
  }
  if (!existsSync(skillPath)) {
    return toValidationResult([
      errorIssue(file, '', 'SKILL.md not found', 'Create a SKILL.md file with YAML frontmatter'),
    ]);
  }

  return validateFileText(skillPath, file, (text) => {
    const result = validateSkillContent(text, slug);
    // Invalid content gives `false` here, which `isRecord` turns down, so only icon files can then
    // count. Parsing a second time cannot fail on syntax, because valid content has already been
    // parsed once.
    const data = result.valid && parseFrontMatter(text).data;
    if (isRecord(data) && validateIconValue(data.icon, 'Skills')) return result;
    if (ICON_FILES.some((name) => existsSync(join(folder, name)))) return result;
    const suggestion = `Search for '${slug.replaceAll('-', ' ')} icon' on Lucide, Heroicons or Simple Icons. Save as icon.svg in the skill folder.`;
    // Rebuilding from the errors alone loses nothing, as the content check produces no warnings.
    return toValidationResult([
      ...result.errors,
      warningIssue(`skills/${slug}/`, 'icon', MISSING_ICON, suggestion),
    ]);
  });
}

/** Most skills have no icon, so those share one warning. */
export function validateAllSkills(workspaceRoot: string): ConfigValidationResult {
  const result = validateFolders(getWorkspaceSkillsPath(workspaceRoot), 'Skills', (slug) =>
    validateSkill(workspaceRoot, slug),
  );
  // The message text is what identifies these warnings, so both places must use the same constant.
  const iconless = result.warnings.filter(({ message }) => message === MISSING_ICON);
  // A single warning stays as it is and keeps its icon search suggestion, which names one skill
  // and would not fit a group.
  if (iconless.length < 2) return result;
  const warnings = result.warnings.filter((warning) => !iconless.includes(warning));
  // Two skills a and b become one warning for `skills/a/, skills/b/`.
  const folders = iconless.map(({ file }) => file).join(', ');
  return { ...result, warnings: [...warnings, warningIssue(folders, 'icon', MISSING_ICON)] };
}
