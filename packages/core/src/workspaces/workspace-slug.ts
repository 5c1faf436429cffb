import { slugify } from '../text/slugify';

const MAX_SLUG_LENGTH = 50;

/** The slug, or else the first of "slug-2", "slug-3", … that is not taken. */
export function firstFreeSlug(slug: string, isTaken: (candidate: string) => boolean): string {
  let candidate = slug;
  for (let suffix = 2; isTaken(candidate); suffix++) candidate = `${slug}-${suffix}`;
  return candidate;
}

/** The folder name for a workspace of this name. */
export function generateSlug(name: string): string {
  return slugify(name).slice(0, MAX_SLUG_LENGTH) || 'workspace';
}
