import { useMemo } from 'react';

function sampleIndexes(length: number, count: number): number[] {
  const pool = Array.from({ length }, (_, index) => index);
  if (length <= count) return pool;
  return Array.from({ length: count }).flatMap(() => pool.splice(Math.floor(Math.random() * pool.length), 1));
}

/** A random choice that is drawn again only when the number of items changes. */
export function useStableRandomSample<Item>(items: readonly Item[], count: number): Item[] {
  const indexes = useMemo(() => sampleIndexes(items.length, count), [items.length, count]);
  return indexes.flatMap((index) => items.slice(index, index + 1));
}
