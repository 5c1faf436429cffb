import type { OnboardingNextStep } from '../sessions/pending-input';
import type { Persona } from '../transcript/personas';
import type { LoadedSkill } from './skill';

export function workflowsForPersona(persona: Persona, skills: readonly LoadedSkill[]): LoadedSkill[] {
  return skills.filter(({ metadata }) => metadata.persona === persona);
}

export function requiredAppsOf({ metadata }: LoadedSkill): string[] {
  return [...new Set(metadata.requiredSources)];
}

export function toOnboardingNextStep(skill: LoadedSkill): OnboardingNextStep {
  const { name, description } = skill.metadata;
  return { slug: skill.slug, name, description, requiredApps: requiredAppsOf(skill) };
}
