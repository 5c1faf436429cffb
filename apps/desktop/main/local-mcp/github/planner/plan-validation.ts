/*
 * Turns the loose JSON of a planner into a plan that the rest of the install can use. Normalizing
 * comes before the schema check: it moves optional inputs out of the required ones and tidies the
 * warnings. After the schema come the checks on duplicate inputs and working folders. Finalizing
 * runs the same validation again, then joins the draft to its install id, server key, repository
 * and creation time.
 */
import { posix, win32 } from 'node:path';
import { isRecord } from '@ostral/core/json/is-record';
import { listOf } from '@ostral/core/json/loose-values';
import {
  ENV_NAME,
  MAX_PLAN_WARNINGS,
  PLAN_WARNING_MAX_CHARS,
  type PlanDraft,
  PlanDraftSchema,
  type TrustedGithubInstallPlan,
} from '@ostral/core/local-mcp/install-plan';
import { compactWhitespace } from '@ostral/core/text/compact-whitespace';
import { z } from 'zod';

const MAX_OPTIONAL_LABELS = 5;
/**
 * The last alternative needs "set" as a whole word. "Required only when a proxy is set" matches,
 * but "When signed in, open Settings" does not.
 */
const OPTIONAL_WORDING = /\b(?:optional|recommended|required only|only if|(?:if|when) .* set)\b/i;

const isText = (value: unknown) => typeof value === 'string';

function isOptionalPlannerInput(input: unknown): input is Record<string, unknown> {
  if (!isRecord(input)) return false;
  // Any value other than true counts as optional, even null. An input that says true, or leaves
  // the field out, is still judged by its wording below.
  if ('required' in input && input.required !== true) return true;
  return OPTIONAL_WORDING.test([input.label, input.envName, input.description].filter(isText).join(' '));
}

function truncatePlannerWarning(text: string): string {
  // Three characters are kept back for the dots, so the result stays within the limit.
  return text.length > PLAN_WARNING_MAX_CHARS
    ? `${text.slice(0, PLAN_WARNING_MAX_CHARS - 3).trimEnd()}...`
    : text;
}

function normalizePlannerWarnings(warnings: unknown[]): string[] {
  return warnings
    .filter(isText)
    .map((text) => truncatePlannerWarning(compactWhitespace(text)))
    .filter(Boolean)
    .slice(0, MAX_PLAN_WARNINGS);
}

/** Models list inputs that the server can do without. The user is told of those, not asked for them. */
function normalizePlannerRequiredInputs(draft: Record<string, unknown>): Record<string, unknown> {
  const inputs = listOf(draft.requiredInputs);
  const optional = inputs.filter(isOptionalPlannerInput);
  // A planner may write prose such as "TOKEN or KEY" where a name belongs, so the names are tested
  // against the pattern before they are kept.
  const optionalEnvNames = [
    ...listOf(draft.optionalEnvNames),
    ...optional.map(({ envName }) => envName),
  ].filter((name) => isText(name) && ENV_NAME.test(name));
  const labels = optional
    .map(({ label, envName }) => [label, envName].find(isText) || 'optional value')
    .slice(0, MAX_OPTIONAL_LABELS);
  const skipped =
    labels.length > 0 &&
    `Optional configuration was not collected before install: ${labels.join(', ')}. Configure it later if this server needs higher limits or authenticated access.`;
  // The note on skipped inputs goes first, so the cap on warnings cannot cut it off. When nothing
  // was skipped it is false, and the text filter drops it.
  return {
    ...draft,
    requiredInputs: inputs.filter((input) => !isOptionalPlannerInput(input)),
    ...(optionalEnvNames.length > 0 && { optionalEnvNames }),
    warnings: normalizePlannerWarnings([skipped, ...listOf(draft.warnings)]),
  };
}

function assertSafeRelativePath(path: string): void {
  // The Windows rule also takes in "/", and a drive letter is no folder of the checkout either.
  if (win32.parse(path).root) throw new Error('Plan cwd must be relative.');
  // Backslashes count as separators here: "a\..\.." normalizes to ".." and is refused, while
  // "a/../b" becomes "b" and passes. A folder named "..a" is allowed, since the dots must end the
  // path or stand before a slash.
  if (/^\.\.(?:\/|$)/.test(posix.normalize(path.replaceAll('\\', '/'))))
    throw new Error('Plan cwd must stay inside the checkout.');
}

/** Throws for anything that is no plan. */
export function validatePlanDraft(value: unknown): PlanDraft {
  const parsed = PlanDraftSchema.safeParse(isRecord(value) ? normalizePlannerRequiredInputs(value) : value);
  if (!parsed.success) throw new Error(z.prettifyError(parsed.error));
  const draft = parsed.data;
  // Compares each input with those before it, so the error names the first repeat.
  for (const [index, { id, envName }] of draft.requiredInputs.entries()) {
    const earlier = draft.requiredInputs.slice(0, index);
    if (earlier.some((input) => input.id === id)) throw new Error(`Duplicate required input id "${id}".`);
    if (earlier.some((input) => input.envName === envName))
      throw new Error(`Duplicate required input env "${envName}".`);
  }
  for (const { cwd } of [...draft.steps, draft.launch]) if (cwd) assertSafeRelativePath(cwd);
  return draft;
}

type PlanIdentity = Pick<TrustedGithubInstallPlan, 'installId' | 'serverKey' | 'repo' | 'createdAt'>;

export function finalizePlan(
  draft: PlanDraft,
  { installId, serverKey, repo, createdAt }: PlanIdentity,
): TrustedGithubInstallPlan {
  // This second pass also cuts the list back to its cap if a warning was put in front after the
  // first. The hint is dropped because the plan carries the final serverKey.
  const { serverKeyHint: _hint, ...plan } = validatePlanDraft(draft);
  return { installId, serverKey, repo, createdAt, ...plan };
}
