import { useCallback, useMemo, useSyncExternalStore } from 'react';
import type { StorageKey } from './storage-keys';
import { readStoredValue, writeStoredValue } from './stored-value';

const listeners = new Set<() => void>();

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  window.addEventListener('storage', listener);
  return () => {
    listeners.delete(listener);
    window.removeEventListener('storage', listener);
  };
}

function readList(key: StorageKey, scope?: string | null): string[] {
  const stored = scope === null ? [] : readStoredValue<unknown[]>(key, [], scope);
  return [...new Set(stored.filter((entry) => typeof entry === 'string'))];
}

/**
 * A list of keys in page storage that every screen showing it sees change at once. With a null scope it stays empty;
 * with none it is the whole application's.
 */
export function useStoredList(key: StorageKey, scope?: string | null) {
  // Compared as text, so that the list keeps its identity until its content changes.
  const text = useSyncExternalStore(subscribe, () => JSON.stringify(readList(key, scope)));
  const list = useMemo((): string[] => JSON.parse(text), [text]);
  const update = useCallback(
    (change: (current: string[]) => readonly string[]) => {
      if (scope === null) return;
      writeStoredValue(key, change(readList(key, scope)), scope);
      for (const listener of listeners) listener();
    },
    [key, scope],
  );
  return [list, update] as const;
}
