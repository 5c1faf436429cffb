/*
 * Loads named resources over IPC into the slices of `useDataStore`, and fetches them again when
 * the main process reports an invalidation, a change is sent from here, the workspace switches or
 * a relevant setting moves. A fetch passes the gate and workspace check, then the request merger
 * of its scope, and ends in `#load`, which writes the slice, its loading flag and its error.
 * Emptying a scope raises its generation and forgets its requests, so late replies are dropped.
 * `init` has to run before invalidations from the main process are heard.
 */
import type { IpcError, IpcResponse } from '@ostral/contract/envelope';
import type { ParamsArgs } from '@ostral/contract/operation';
import type { ResourceOperations } from '@ostral/contract/resource-operations';
import {
  getLocalFeatureGateForResource,
  isLocalFeatureGateEnabledFromConfig,
} from '@ostral/core/gates/local-feature-gates';
import { ipcClient } from '../../bridge-client/ipc-client';
import { resourceResponse } from '../../bridge-client/requests';
import { type Unsubscribe, unsubscribeAll } from '../subscriptions';
import {
  CACHED_RESOURCE_NAMES,
  type CachedResource,
  type CacheScope,
  definitionOf,
  emptySlices,
  type ResourceName,
  resourcesIn,
} from './cached-resources';
import { useDataStore } from './data-state';
import { clearKeyedCaches, invalidateKeyedCaches } from './keyed-cache';
import { RequestMerger } from './request-merger';
import { reconcileTasks } from './task-cache';
import { toIpcError } from './to-ipc-error';
import { workspaceSettingsCache } from './workspace-settings';

/**
 * Reads the config at the moment of the call, so the answer can change once `config` has loaded or
 * been edited. A name without a gate passes.
 */
function passesGate(name: ResourceName): boolean {
  const gate = getLocalFeatureGateForResource(name);
  return !gate || isLocalFeatureGateEnabledFromConfig(gate, useDataStore.getState().config);
}

function sliceFrom(name: CachedResource, reply: unknown): unknown {
  return name === 'tasks' && Array.isArray(reply) ? reconcileTasks(reply) : reply;
}

/**
 * Without a `slice`, as after a failure, the data already cached stays beside the new error.
 */
function settle(name: CachedResource, error: IpcError | null, slice?: Record<string, unknown>): void {
  useDataStore.setState(({ loading, errors }) => ({
    ...slice,
    loading: { ...loading, [name]: false },
    errors: { ...errors, [name]: error },
  }));
}

/** Fills `useDataStore`, keeps it in step with the main process, and empties it when its owner changes. */
class DataStore {
  #workspaceId: string | null = null;
  /** The folder whose project skills the `skills` slice was asked for; null until it has been. */
  #skillsDirectory: string | undefined | null = null;
  /** Moves on whenever a scope is emptied, so that a reply from before cannot refill it. */
  readonly #generations: Record<CacheScope, number> = { app: 0, account: 0, workspace: 0 };
  readonly #requests: Record<CacheScope, RequestMerger> = {
    app: new RequestMerger(),
    account: new RequestMerger(),
    workspace: new RequestMerger(),
  };

  /** Never rejects: a failure is stored in `errors`. Concurrent calls share one request. */
  async fetchResource(name: CachedResource): Promise<void> {
    if (this.#canFetch(name))
      await this.#requests[definitionOf(name).scope].join(name, () => this.#load(name));
  }

  /** Refetches everything that the name covers, and settles once the slices are current. */
  async invalidate(name: string): Promise<void> {
    invalidateKeyedCaches(name);
    // Takes the named resource and those whose `follows` lists it; a name that matches neither
    // fetches no slice.
    const covered = CACHED_RESOURCE_NAMES.filter(
      (cached) => cached === name || definitionOf(cached).follows?.some((other) => other === name),
    );
    await Promise.all(covered.map((cached) => this.#refetch(cached)));
  }

  onWorkspaceChange(workspaceId: string | null): void {
    // The id must be set before the refetch, since `#canFetch` and `#load` read it. The clearing
    // must come first too, or the new requests would be forgotten and their replies dropped. With
    // null, the slices are only emptied.
    this.#workspaceId = workspaceId;
    this.#skillsDirectory = null;
    this.#clear(['workspace']);
    this.#refetchWorkspaceScoped();
  }

  clearAuthenticatedData(): void {
    this.#workspaceId = null;
    this.#clear(['account', 'workspace']);
  }

  /** For when the shell is ready: what was asked for before the sign-in could not be answered. */
  refetchAccountData(): void {
    for (const name of resourcesIn('account')) if (!definitionOf(name).onDemand) void this.#refetch(name);
  }

  init(): Unsubscribe {
    void this.fetchResource('config');
    void this.fetchResource('workspaces');
    return unsubscribeAll(
      ipcClient.onResourceInvalidated((name) => void this.invalidate(name)),
      useDataStore.subscribe(({ config }, previous) => {
        // A gate can depend on this flag, so resources that were refused before are tried again.
        if (config?.tasksAlphaEnabled !== previous.config?.tasksAlphaEnabled) this.#refetchWorkspaceScoped();
      }),
      workspaceSettingsCache.subscribe(() => {
        const settings = this.#workspaceId && workspaceSettingsCache.get(this.#workspaceId);
        // Null means that the skills were not asked for yet, which also keeps the settings load
        // inside `#workspaceParams` from setting off a second fetch. Undefined is a real value, no
        // folder: going from undefined to `/a` refetches, as does `/a` to `/b`.
        if (settings && this.#skillsDirectory !== null && settings.workingDirectory !== this.#skillsDirectory)
          void this.#refetch('skills');
      }),
    );
  }

  #canFetch(name: CachedResource): boolean {
    return passesGate(name) && (definitionOf(name).scope !== 'workspace' || this.#workspaceId !== null);
  }

  async #refetch(name: CachedResource): Promise<void> {
    if (this.#canFetch(name))
      await this.#requests[definitionOf(name).scope].refresh(name, () => this.#load(name));
  }

  #refetchWorkspaceScoped(): void {
    for (const name of resourcesIn('workspace')) void this.fetchResource(name);
  }

  #clear(scopes: CacheScope[]): void {
    for (const scope of scopes) {
      // The generation makes running loads discard their replies; forgetting lets the next fetch
      // start its own request instead of joining one whose reply will be dropped.
      this.#generations[scope] += 1;
      this.#requests[scope].forget();
    }
    clearKeyedCaches(scopes);
    const names = resourcesIn(...scopes);
    const unanswered = Object.fromEntries(names.map((name) => [name, undefined]));
    useDataStore.setState(({ loading, errors }) => ({
      ...emptySlices(names),
      loading: { ...loading, ...unanswered },
      errors: { ...errors, ...unanswered },
    }));
  }

  async #load(name: CachedResource): Promise<void> {
    const { op, scope } = definitionOf(name);
    // Taken before the first await, as is the workspace id, because the owner can change while the
    // request is under way.
    const generation = this.#generations[scope];
    const workspaceId = scope === 'workspace' ? this.#workspaceId : null;
    useDataStore.setState(({ loading }) => ({ loading: { ...loading, [name]: true } }));

    let response: IpcResponse;
    try {
      const params = workspaceId ? await this.#workspaceParams(name, workspaceId) : {};
      response = await ipcClient.ipc({ type: 'resource', resource: name, op, params });
    } catch (thrown) {
      response = { ok: false, error: toIpcError(thrown) };
    }
    // If the count was 3 at the start and is 4 now, the scope was emptied meanwhile. Returning
    // before `sliceFrom` also keeps an old task list from touching the state that `reconcileTasks`
    // holds.
    if (generation !== this.#generations[scope]) return;
    if (response.ok) settle(name, null, { [name]: sliceFrom(name, response.data) });
    else settle(name, response.error);
  }

  async #workspaceParams(name: CachedResource, workspaceId: string) {
    if (name !== 'skills') return { workspaceId };
    const workingDirectory = (await workspaceSettingsCache.ensure(workspaceId))?.workingDirectory;
    // A late answer for a workspace that has been left must not overwrite the null set by
    // `onWorkspaceChange`.
    if (workspaceId === this.#workspaceId) this.#skillsDirectory = workingDirectory;
    return { workspaceId, ...(workingDirectory && { workingDirectory }) };
  }
}

export const dataStore = new DataStore();

/** For a change that a screen made through an RPC. */
export function invalidateResource(name: ResourceName): Promise<void> {
  return dataStore.invalidate(name);
}

/** Sends a change and answers its envelope. After a success the cache follows by itself. */
export async function mutateResource<
  Name extends ResourceName,
  Op extends keyof ResourceOperations[Name] & string,
>(name: Name, op: Op, ...params: ParamsArgs<ResourceOperations[Name][Op]>) {
  const response = await resourceResponse(name, op, ...params);
  // Not awaited, so the caller has its answer while the slices may still be stale.
  if (response.ok) void dataStore.invalidate(name);
  return response;
}
