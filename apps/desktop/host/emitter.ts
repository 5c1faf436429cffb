import type { Unsubscribe } from '@ostral/contract/bridge/transport';

type Listener<Args extends unknown[]> = (...args: Args) => void;

/** Something that raises the named events of `Events`, a record from event name to listener arguments. */
export interface Subscribable<Events extends Record<keyof Events, unknown[]>> {
  on<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): Unsubscribe;
}

export class Emitter<Events extends Record<keyof Events, unknown[]>> implements Subscribable<Events> {
  #listeners: { [Name in keyof Events]?: Set<Listener<Events[Name]>> } = Object.create(null);

  // Bound, so that a facet can hand it out as its own `on`.
  readonly on = <Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): Unsubscribe => {
    const entry: Listener<Events[Name]> = (...args) => listener(...args);
    const listeners = this.#listeners[name] ?? new Set();
    this.#listeners[name] = listeners.add(entry);
    return () => void listeners.delete(entry);
  };

  /** Drops every listener. */
  silence(): void {
    this.#listeners = Object.create(null);
  }

  emit<Name extends keyof Events>(name: Name, ...args: Events[Name]): void {
    for (const listener of [...(this.#listeners[name] ?? [])]) listener(...args);
  }
}

/** Raises a cancellable event through `emit` and tells whether no listener cancelled it. */
export function proceedsUnlessPrevented(emit: (event: CancellableEvent) => void): boolean {
  let proceeds = true;
  emit({
    preventDefault: () => {
      proceeds = false;
    },
  });
  return proceeds;
}

export interface CancellableEvent {
  preventDefault(): void;
}
