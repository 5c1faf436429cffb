import type { LoadedSkill } from './skill';

/** Skills the application starts itself. The library hides them and every seeding restores them. */
export const OSTRAL_UTILITY_SKILL_SLUGS: ReadonlySet<string> = new Set([
  'create-workflow',
  'get-started',
  'learn-from-connected-app',
  'analyze-and-remember-writing-style',
]);

export function filterLibrarySkills(skills: readonly LoadedSkill[]): LoadedSkill[] {
  return skills.filter(
    ({ slug, metadata }) => !OSTRAL_UTILITY_SKILL_SLUGS.has(slug) && metadata.userInvocable !== false,
  );
}
