/*
 * Pins down which skills each filter shows and in what order, and which selection the library
 * starts with. One small set of skills covers the combinations of source, category and persona
 * that the grouping depends on.
 */
import type { LoadedSkill, SkillMetadata, SkillSource } from '@ostral/core/skills/skill';
import { expect, test } from 'vitest';
import { defaultSelection, filterSkills, type LibrarySelection, personaOptionsOf } from './library-filter';

/**
 * The slug doubles as the name, so a search can match it as well as the description.
 */
function skill(slug: string, source: SkillSource, metadata: Partial<SkillMetadata> = {}): LoadedSkill {
  return {
    slug,
    source,
    sdkCommand: slug,
    path: slug,
    content: '',
    metadata: { name: slug, description: '', ...metadata },
  };
}

/**
 * Global comes first on purpose of the order check: under "all" it has to move behind the workflow
 * and project groups.
 */
const skills = [
  skill('global', 'global', { category: 'workflow', persona: 'other' }),
  skill('project', 'project', { description: 'Sorts mail' }),
  skill('plain', 'workspace'),
  skill('workflow', 'workspace', { category: 'workflow', persona: 'consultant' }),
  skill('own', 'workspace', { category: 'workflow' }),
];

// "own" names no persona, so it appears for both consultant and other. "global" appears under
// other because it names that persona, although its source puts it outside the Ostral group. The
// padded, capitalised search finds "Sorts mail".
test.each<[LibrarySelection, string, string[]]>([
  [{ filter: 'all' }, '', ['workflow', 'own', 'project', 'global', 'plain']],
  [{ filter: 'ostral' }, '', ['workflow', 'own']],
  [{ filter: 'all' }, ' Mail ', ['project']],
  [{ filter: 'persona', persona: 'consultant' }, '', ['workflow', 'own']],
  [{ filter: 'persona', persona: 'other' }, '', ['global', 'own']],
  [{ filter: 'persona' }, '', []],
])('%j with the search %j shows %j', (selection, search, slugs) => {
  expect(filterSkills(skills, selection, search).map(({ slug }) => slug)).toEqual(slugs);
});

test("the library opens on the user's persona only when it has skills", () => {
  const options = personaOptionsOf(skills);
  // No skill here names real_estate, so the second case falls back to the Ostral filter and keeps
  // the first available persona for the bar.
  expect(defaultSelection(options, 'other')).toEqual({ filter: 'persona', persona: 'other' });
  expect(defaultSelection(options, 'real_estate')).toEqual({ filter: 'ostral', persona: 'consultant' });
});
