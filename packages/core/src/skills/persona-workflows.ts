/*
 * Filters skills for a first suggestion and shapes one into an onboarding step, both reading its
 * apps through one helper.
 */
import type { BackendFeature } from '../backend/backend-features';
import type { OnboardingNextStep } from '../sessions/pending-input';
import type { LoadedSkill } from './skill';

/** Leaves out those that build on what the backend lacks, which would make a poor first one. */
export function workflowsToSuggest(
  skills: readonly LoadedSkill[],
  missing: readonly BackendFeature[],
): LoadedSkill[] {
  // A need for research is read from the wording of the instructions, a need for apps from the
  // metadata.
  return skills.filter(
    (skill) =>
      !(missing.includes('research') && skill.content.includes('research tools')) &&
      !(missing.includes('apps') && requiredAppsOf(skill).length > 0),
  );
}

export function requiredAppsOf({ metadata }: LoadedSkill): string[] {
  // A skill without the list gets an empty array, since a Set made of undefined is empty.
  return [...new Set(metadata.requiredSources)];
}

export function toOnboardingNextStep(skill: LoadedSkill): OnboardingNextStep {
  const { name, description } = skill.metadata;
  return { slug: skill.slug, name, description, requiredApps: requiredAppsOf(skill) };
}
