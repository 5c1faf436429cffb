import { requiredAppsOf, workflowsForPersona } from '@ostral/core/skills/persona-workflows';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import type { Persona } from '@ostral/core/transcript/personas';
import { useIntegrations, useIsOffered, useResource } from '../../stores/data/data-hooks';

/** Last come those that need an app which cannot be connected here. */
export function usePersonaWorkflows(persona: Persona | undefined): LoadedSkill[] {
  const offersResearch = useIsOffered('research');
  const { data: skills } = useResource('skills');
  const { data: apps, loaded } = useIntegrations();
  if (!persona) return [];
  const lacksApp = (workflow: LoadedSkill) =>
    loaded && requiredAppsOf(workflow).some((slug) => !apps.some(({ id }) => id === slug));
  return workflowsForPersona(persona, skills, offersResearch).toSorted(
    (one, other) => Number(lacksApp(one)) - Number(lacksApp(other)),
  );
}
