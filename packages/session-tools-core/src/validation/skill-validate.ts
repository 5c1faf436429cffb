/*
 * Validates one skill of the workspace by the host's own rules, in stages that each end the call
 * on failure: the slug, the file's presence, reading it, then its text. Rule faults come back as a
 * formatted report, and a missing or unreadable file as a plain error response.
 */
import { join } from 'node:path';
import type { SessionToolContext } from '../session-tool-context';
import { errorResponse, failureResponse, type ToolResponse, textResponse } from '../tool-response';
import { formatValidationResult, resultOfErrors, type ValidationIssue } from './validation-result';

/**
 * Only errors set the error flag; a report with nothing but warnings is a success.
 */
function report(errors: ValidationIssue[], warnings: ValidationIssue[] = []): ToolResponse {
  return textResponse(formatValidationResult({ ...resultOfErrors(errors), warnings }), errors.length > 0);
}

export async function handleSkillValidate(
  { workspacePath, fs, skillRules }: SessionToolContext,
  { skillSlug }: { skillSlug: string },
): Promise<ToolResponse> {
  // First, because the slug becomes part of a path.
  const slugFaults = skillRules.findSlugFaults(skillSlug);
  if (slugFaults.length > 0) return report(slugFaults);

  // Either spelling is accepted, the upper-case one first, and that is the one named when neither
  // exists.
  const candidates = ['SKILL.md', 'skill.md'].map((name) => join(workspacePath, 'skills', skillSlug, name));
  const path = candidates.find((candidate) => fs.exists(candidate));
  if (!path) return errorResponse(`SKILL.md not found at ${candidates[0]}. Create it with YAML frontmatter.`);

  let text: string;
  try {
    text = fs.readFile(path);
  } catch (error) {
    return failureResponse('Cannot read file', error);
  }
  const faults = skillRules.findSkillFaults(text, skillSlug);
  // Warnings are worked out only for a text without faults.
  return report(faults, faults.length > 0 ? [] : skillRules.findSkillWarnings(text));
}
