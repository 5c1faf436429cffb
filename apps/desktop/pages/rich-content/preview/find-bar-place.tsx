import { useCallback } from 'react';
import { create } from 'zustand';

/** In the enlarged views that are open, the latest last. */
const usePlaces = create<{ places: readonly Element[] }>(() => ({ places: [] }));

/** Stands in each view that covers the page, whose texts are then the ones to search. */
export function FindBarPlace() {
  const offer = useCallback((place: HTMLDivElement) => {
    usePlaces.setState(({ places }) => ({ places: [...places, place] }));
    return () => usePlaces.setState(({ places }) => ({ places: places.filter((other) => other !== place) }));
  }, []);
  return <div ref={offer} />;
}

/** Null while no view covers the page. */
export const useFindBarPlace = () => usePlaces(({ places }) => places.at(-1) ?? null);
