/*
 * Builds the hint that asks the agent to suggest further workflows once the current one is
 * finished. The fixed instructions come first and refer to the list of candidates below them, one
 * line for each step.
 */
import type { OnboardingNextStep } from '@ostral/core/sessions/pending-input';

const WAIT_FOR_THE_END =
  'The user is in their first Ostral session. If the current workflow is not finished by the end of this response, ignore this hint and carry on without interrupting the run.';

const SUGGEST_MORE =
  'Once the workflow is finished, end that response, and no later one, by suggesting other workflows: call `present_workflow_cards` with the slugs listed below, and say briefly what each would give the user. Suggest only workflows that have not been run in this conversation. If all of them have been tried, do not force more.';

function describeStep({ name, slug, requiredApps, description }: OnboardingNextStep): string {
  // The apps are named only if there are some: a step "Brief" with slug "brief" and none becomes
  // "- Brief (slug: brief) — " and its description.
  const apps = requiredApps.length > 0 ? `, apps: ${requiredApps.join(', ')}` : '';
  return `- ${name} (slug: ${slug}${apps}) — ${description}`;
}

export function buildOnboardingNextStepsHintText(
  steps: readonly OnboardingNextStep[] | undefined,
): string | undefined {
  if (!steps?.length) return undefined;
  return [
    '<hint>',
    WAIT_FOR_THE_END,
    '',
    SUGGEST_MORE,
    '',
    'Candidate workflows for this user:',
    ...steps.map(describeStep),
    '</hint>',
  ].join('\n');
}
