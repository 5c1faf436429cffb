export function isPlainRecord(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

/** Like `map`, but gives back the same list when no item changed. */
export function mapItems<T>(items: T[], change: (item: T, index: number) => T): T[] {
  let copy: T[] | undefined;
  items.forEach((item, index) => {
    const changed = change(item, index);
    if (Object.is(changed, item)) return;
    copy ??= [...items];
    copy[index] = changed;
  });
  return copy ?? items;
}

/** Maps a record's values; gives back the same record when none changed. */
export function mapValues<T>(
  record: Record<string, T>,
  change: (value: T, key: string, index: number) => T,
): Record<string, T> {
  const entries = Object.entries(record);
  const mapped = mapItems(entries, (entry, index): [string, T] => {
    const value = change(entry[1], entry[0], index);
    return Object.is(value, entry[1]) ? entry : [entry[0], value];
  });
  return mapped === entries ? record : Object.fromEntries(mapped);
}
