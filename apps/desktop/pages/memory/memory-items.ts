/** What a list needs of a memory. `id` is the filename of a personal one, and the slug of a team's. */
export interface MemoryItem {
  id: string;
  name: string;
  description?: string | null;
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
  const wanted = query.toLowerCase();
  return items.filter(({ name, description }) =>
    [name, description].some((text) => text?.toLowerCase().includes(wanted)),
  );
}

/** Empty for a name that cannot be used. */
export function slugifyMemoryName(name: string): string {
  return name
    .toLowerCase()
    .replace(/[\s_]+/g, '-')
    .replace(/[^a-z0-9-]/g, '')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '');
}
