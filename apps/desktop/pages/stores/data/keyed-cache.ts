import type { IpcError } from '@ostral/contract/envelope';
import { useCallback, useEffect, useMemo } from 'react';
import { create } from 'zustand';
import type { CacheScope, ResourceName } from './cached-resources';
import { RequestMerger } from './request-merger';
import { toIpcError } from './to-ipc-error';

interface Entry<Value> {
  data: Value | null;
  error: IpcError | null;
}

interface KeyedCacheOptions<Key extends string[], Value> {
  scope: Exclude<CacheScope, 'app'>;
  /** Its invalidation fetches every entry again. */
  invalidatedBy?: ResourceName;
  load: (...key: Key) => Promise<Value>;
}

const caches = new Set<{ scope: CacheScope; invalidatedBy?: ResourceName; clear(): void; refresh(): void }>();

export function clearKeyedCaches(scopes: readonly CacheScope[]): void {
  for (const cache of caches) if (scopes.includes(cache.scope)) cache.clear();
}

export function invalidateKeyedCaches(name: string): void {
  for (const cache of caches) if (cache.invalidatedBy === name) cache.refresh();
}

/**
 * A cache of details that are fetched one at a time, such as a workspace's settings or an automation's runs.
 * The data store empties and refreshes it along with its own slices.
 */
export function createKeyedCache<Key extends string[], Value>({
  scope,
  invalidatedBy,
  load,
}: KeyedCacheOptions<Key, Value>) {
  const useStore = create(() => ({ generation: 0, entries: new Map<string, Entry<Value>>() }));
  const requests = new RequestMerger();
  const requested = new Map<string, Key>();
  const idOf = (key: Key) => JSON.stringify(key);
  const entryOf = (key: Key) => useStore.getState().entries.get(idOf(key));

  async function request(key: Key): Promise<void> {
    const { generation } = useStore.getState();
    requested.set(idOf(key), key);
    const entry: Entry<Value> = await load(...key).then(
      (data) => ({ data, error: null }),
      (thrown: unknown) => ({ data: entryOf(key)?.data ?? null, error: toIpcError(thrown) }),
    );
    const state = useStore.getState();
    if (state.generation === generation)
      useStore.setState({ entries: new Map(state.entries).set(idOf(key), entry) });
  }

  const fetch = (...key: Key) => requests.refresh(idOf(key), () => request(key));

  /** Fetches unless there is an answer already. A failure counts as one, until the next `fetch` or invalidation. */
  async function ensure(...key: Key): Promise<Value | null> {
    if (!entryOf(key)) await requests.join(idOf(key), () => request(key));
    return entryOf(key)?.data ?? null;
  }

  /** Loads the entry when it is first needed. A null key stands for "nothing to load". */
  function useEntry(key: Key | null) {
    const id = key && idOf(key);
    const entry = useStore((state) => (id ? state.entries.get(id) : undefined));
    const generation = useStore((state) => state.generation);
    // `id` stands for `key`, and an emptied cache loads anew.
    const stableKey = useMemo(() => key, [id, generation]);
    const refetch = useCallback(async () => {
      if (stableKey) await fetch(...stableKey);
    }, [stableKey]);
    useEffect(() => {
      if (stableKey) void ensure(...stableKey);
    }, [stableKey]);
    return {
      data: entry?.data ?? null,
      error: entry?.error ?? null,
      loading: id !== null && !entry,
      refetch,
    };
  }

  caches.add({
    scope,
    invalidatedBy,
    clear() {
      requests.forget();
      requested.clear();
      useStore.setState(({ generation }) => ({ generation: generation + 1, entries: new Map() }));
    },
    refresh() {
      for (const key of [...requested.values()]) void fetch(...key);
    },
  });

  return { fetch, ensure, useEntry, get: (...key: Key) => entryOf(key)?.data, subscribe: useStore.subscribe };
}
