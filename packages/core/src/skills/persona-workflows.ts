import type { OnboardingNextStep } from '../sessions/pending-input';
import type { Persona } from '../transcript/personas';
import type { LoadedSkill } from './skill';

/** Without the research tools, a workflow whose instructions send the agent to them makes a poor first one. */
export function workflowsForPersona(
  persona: Persona,
  skills: readonly LoadedSkill[],
  offersResearch: boolean,
): LoadedSkill[] {
  return skills.filter(
    ({ metadata, content }) =>
      metadata.persona === persona && (offersResearch || !content.includes('research tools')),
  );
}

export function requiredAppsOf({ metadata }: LoadedSkill): string[] {
  return [...new Set(metadata.requiredSources)];
}

export function toOnboardingNextStep(skill: LoadedSkill): OnboardingNextStep {
  const { name, description } = skill.metadata;
  return { slug: skill.slug, name, description, requiredApps: requiredAppsOf(skill) };
}
