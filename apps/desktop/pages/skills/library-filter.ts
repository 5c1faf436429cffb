/*
 * Decides which skills the library lists for a selection and a search. Each skill belongs to
 * exactly one source group, worked out from its source and category; the persona filter cuts
 * across those groups. filterSkills first narrows by selection and then by search words, and
 * emptyListText supplies the message for an empty result.
 */
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { wordFilter } from '@ostral/core/text/typed-pattern';
import { PERSONAS, type Persona } from '@ostral/core/transcript/personas';

export const SOURCE_FILTERS = [
  { value: 'all', label: 'All', emptyText: 'No skills yet.' },
  { value: 'ostral', label: 'Ostral Skills', emptyText: 'No Ostral Skills.' },
  {
    value: 'workspace',
    label: 'Workspace Skills',
    emptyText: 'No Workspace Skills in this working directory.',
  },
  { value: 'other', label: 'Other Skills', emptyText: 'No other skills installed yet.' },
] as const;

/**
 * Derived from the table above, so a new source filter extends the type by itself; persona has no
 * entry there.
 */
export type LibraryFilter = (typeof SOURCE_FILTERS)[number]['value'] | 'persona';

export interface LibrarySelection {
  filter: LibraryFilter;
  persona?: Persona;
}

/**
 * Sets the order of the "all" list: Ostral skills, then workspace, then other.
 */
const SOURCE_GROUPS = ['ostral', 'workspace', 'other'] as const;

/** To the user, "workspace" skills are those of the working directory. */
function sourceGroupOf({ source, metadata }: LoadedSkill): (typeof SOURCE_GROUPS)[number] {
  if (source === 'project') return 'workspace';
  // Both conditions count: a global skill in the workflow category still lands in "other", as does
  // a workspace skill without that category.
  return source === 'workspace' && metadata.category === 'workflow' ? 'ostral' : 'other';
}

export function personaOptionsOf(skills: readonly LoadedSkill[]): Persona[] {
  // Filtering PERSONAS gives a fixed order without duplicates, however the skills are sorted.
  return PERSONAS.filter((persona) => skills.some(({ metadata }) => metadata.persona === persona));
}

export function defaultSelection(
  personaOptions: readonly Persona[],
  userPersona?: string | null,
): LibrarySelection {
  const own = personaOptions.find((persona) => persona === userPersona);
  // The first option is still handed over when the user's own has no skills, so the bar can offer
  // a persona. It is undefined when there are no options.
  return own ? { filter: 'persona', persona: own } : { filter: 'ostral', persona: personaOptions[0] };
}

/** A workflow that names no persona is for everybody, as are those that users make. */
function isFor(skill: LoadedSkill, persona: Persona): boolean {
  const named = skill.metadata.persona;
  return named ? named === persona : sourceGroupOf(skill) === 'ostral';
}

function skillsOf(skills: readonly LoadedSkill[], { filter, persona }: LibrarySelection): LoadedSkill[] {
  // Without a persona nothing matches. This path keeps the order of the input and does not sort by
  // group.
  if (filter === 'persona') return skills.filter((skill) => persona && isFor(skill, persona));
  const groups = filter === 'all' ? SOURCE_GROUPS : [filter];
  // One pass per group puts the groups in order and keeps the input order within each.
  return groups.flatMap((group) => skills.filter((skill) => sourceGroupOf(skill) === group));
}

export function filterSkills(
  skills: readonly LoadedSkill[],
  selection: LibrarySelection,
  search: string,
): LoadedSkill[] {
  const isFound = wordFilter(search);
  return skillsOf(skills, selection).filter(({ metadata: { name, description } }) =>
    isFound(name, description),
  );
}

export function emptyListText(filter: LibraryFilter, search: string): string {
  // A search of spaces alone counts as no search, and the filter's own text is used.
  if (search.trim()) return `No skills match "${search.trim()}".`;
  // The persona filter is not in the table, so it takes the first entry's "No skills yet."
  return (SOURCE_FILTERS.find(({ value }) => value === filter) ?? SOURCE_FILTERS[0]).emptyText;
}
