import { wordFilter } from '@ostral/core/text/typed-pattern';
import { firstFreeSlug } from '@ostral/core/workspaces/workspace-slug';

/** What a list needs of a memory. `id` is the filename of a personal one, and the slug of a team's. */
export interface MemoryItem {
  id: string;
  name: string;
  description?: string | null;
  content?: string | null;
}

/** The priority item, then the items of the stored order, then the others as they came. */
export function orderMemoryItems<Item extends MemoryItem>(
  items: readonly Item[],
  order: readonly string[],
  priorityId: string,
): Item[] {
  const byId = new Map(items.map((item) => [item.id, item]));
  return [...new Set([priorityId, ...order, ...byId.keys()])].flatMap((id) => byId.get(id) ?? []);
}

export function filterMemoryItems<Item extends MemoryItem>(items: readonly Item[], query: string): Item[] {
  const isFound = wordFilter(query);
  return items.filter(({ name, description, content }) => isFound(name, description, content));
}

/** Leaves room for a number and an ending in a file name of 255 bytes, whatever the script. */
const MAX_SLUG_LENGTH = 60;

/** Empty for a name without a letter or a digit of any script. */
export function slugifyMemoryName(name: string): string {
  const slug = name
    .normalize('NFC')
    .toLowerCase()
    .replace(/[\s_]+/g, '-')
    .replace(/[^\p{L}\p{M}\p{N}-]/gu, '')
    .replace(/-+/g, '-')
    .replace(/^-/, '');
  return [...slug].slice(0, MAX_SLUG_LENGTH).join('').replace(/-$/, '');
}

/** A memory whose slug is taken gets a number, and so does its name when it is the same too. */
export function numberIfTaken<Memory extends { slug: string; name: string }>(
  memory: Memory,
  existing: readonly { slug: string; name: string }[],
): Memory {
  const key = (text: string) => text.normalize('NFC').toLowerCase();
  const slug = firstFreeSlug(memory.slug, (candidate) =>
    existing.some((other) => key(other.slug) === candidate),
  );
  const isSameName = slug !== memory.slug && existing.some((other) => key(other.name) === key(memory.name));
  const name = isSameName ? `${memory.name} ${slug.slice(memory.slug.length + 1)}` : memory.name;
  return { ...memory, slug, name };
}
