import { useState } from 'react';

/**
 * Steps through a list that changes under the user. Entries keep the order in which they were first seen and
 * newcomers go last, so that what is about to be approved is not swapped for something else.
 */
export function useStepper<Entry extends { id: string }>(entries: readonly Entry[]) {
  const [order, setOrder] = useState<string[]>([]);
  const [position, setPosition] = useState({ id: '', index: 0 });

  const byId = new Map(entries.map((entry) => [entry.id, entry]));
  const ids = [...new Set([...order.filter((id) => byId.has(id)), ...byId.keys()])];
  if (ids.join() !== order.join()) setOrder(ids);

  // When the active entry has gone, the one that moved into its place follows it.
  const activeIndex = byId.has(position.id)
    ? ids.indexOf(position.id)
    : Math.min(position.index, ids.length - 1);
  const goTo = (index: number) => setPosition({ id: ids[index] ?? '', index });
  const activeId = ids[activeIndex];
  if (activeId !== undefined && (activeId !== position.id || activeIndex !== position.index))
    goTo(activeIndex);

  return {
    active: byId.get(activeId ?? ''),
    activeIndex,
    count: ids.length,
    onPrevious: () => goTo(activeIndex - 1),
    onNext: () => goTo(activeIndex + 1),
  };
}
