import type { StoreApi } from 'zustand';

export type Unsubscribe = () => void;

export function unsubscribeAll(...subscriptions: Unsubscribe[]): Unsubscribe {
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe();
  };
}

/** Calls the listener with the selected value now, and again whenever it changes. */
export function watch<State, Value>(
  store: StoreApi<State>,
  select: (state: State) => Value,
  listener: (value: Value) => void,
): Unsubscribe {
  const unsubscribe = store.subscribe((state, previous) => {
    if (!Object.is(select(state), select(previous))) listener(select(store.getState()));
  });
  listener(select(store.getState()));
  return unsubscribe;
}
