/*
 * Picks the workflows to suggest for a persona from the loaded skills, the features that the
 * backend lacks and the listed integrations. The general choice is made by workflowsToSuggest; the
 * hook narrows it to the persona and settles the order.
 */
import { requiredAppsOf, workflowsToSuggest } from '@ostral/core/skills/persona-workflows';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import type { Persona } from '@ostral/core/transcript/personas';
import { useIntegrations, useMissingBackendFeatures, useResource } from '../../stores/data/data-hooks';

/** Last come those that need an app which cannot be connected here. */
export function usePersonaWorkflows(persona: Persona | undefined): LoadedSkill[] {
  const missing = useMissingBackendFeatures();
  const { data: skills } = useResource('skills');
  const { data: apps, loaded } = useIntegrations();
  // Stands after the hooks, which React needs to run in the same order at each render, also while
  // no persona is chosen.
  if (!persona) return [];
  // Until the integrations have loaded, no workflow counts as lacking an app; otherwise the empty
  // list would push back every one that needs any.
  const lacksApp = (workflow: LoadedSkill) =>
    loaded && requiredAppsOf(workflow).some((slug) => !apps.some(({ id }) => id === slug));
  // The sort is stable and compares 0 with 1. If the first of two workflows lacks an app and the
  // second does not, 1 - 0 is positive and they swap; equal ones keep their suggested order.
  return workflowsToSuggest(skills, missing)
    .filter(({ metadata }) => metadata.persona === persona)
    .toSorted((one, other) => Number(lacksApp(one)) - Number(lacksApp(other)));
}
