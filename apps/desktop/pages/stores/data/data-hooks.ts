import type { BackendFeature } from '@ostral/core/backend/backend-features';
import {
  isLocalFeatureGateEnabledFromConfig,
  type LocalFeatureGateId,
} from '@ostral/core/gates/local-feature-gates';
import { useCallback, useEffect, useMemo } from 'react';
import type { CachedResource, ResourceSlices } from './cached-resources';
import { useDataStore } from './data-state';
import { dataStore } from './data-store';

/**
 * A cached resource; a workspace-scoped one is that of the window's workspace. It is fetched here when nothing has
 * asked for it yet. `loading` is true during every fetch, `loaded` from the first answer on: show a skeleton by that.
 */
export function useResource<Name extends CachedResource>(name: Name) {
  const data: ResourceSlices[Name] = useDataStore((state) => state[name]);
  const loading = useDataStore((state) => state.loading[name] ?? false);
  const error = useDataStore((state) => state.errors[name]);
  const refetch = useCallback(() => dataStore.invalidate(name), [name]);
  useEffect(() => {
    if (useDataStore.getState().errors[name] === undefined) void dataStore.fetchResource(name);
  }, [name]);
  return useMemo(
    () => ({ data, loading, loaded: error !== undefined, error: error ?? null, refetch }),
    [data, loading, error, refetch],
  );
}

/** Calls `look` whenever the user comes back to the window. */
export function useOnReturn(look: () => void): void {
  useEffect(() => {
    const lookIfVisible = () => {
      if (document.visibilityState === 'visible') look();
    };
    window.addEventListener('focus', lookIfVisible);
    document.addEventListener('visibilitychange', lookIfVisible);
    return () => {
      window.removeEventListener('focus', lookIfVisible);
      document.removeEventListener('visibilitychange', lookIfVisible);
    };
  }, [look]);
}

/** For what changes on the backend without a push. */
export function useRefetchedOnReturn<Name extends CachedResource>(name: Name) {
  useOnReturn(useCallback(() => void dataStore.fetchResource(name), [name]));
  return useResource(name);
}

export const useConfig = () => useResource('config');
export const useProfile = () => useRefetchedOnReturn('profile');
export const useMobileCompanion = () => useRefetchedOnReturn('mobileCompanion');
export const useHomeDir = () => useDataStore((state) => state.homeDir);

export function useFeatureGate(id: LocalFeatureGateId): boolean {
  return useDataStore((state) => isLocalFeatureGateEnabledFromConfig(id, state.config));
}

const NONE: readonly BackendFeature[] = [];

/** Some apps come with a Mac, and are always listed there. Where they are the only ones, no page suggests another. */
export function useMissingBackendFeatures(): readonly BackendFeature[] {
  const missing = useDataStore((state) => state.config?.missingBackendFeatures ?? NONE);
  const listsOnlyTheMacs = useDataStore(
    ({ integrations }) => integrations.length > 0 && integrations.every(({ type }) => type === 'local'),
  );
  return useMemo(() => (listsOnlyTheMacs ? [...missing, 'apps'] : missing), [missing, listsOnlyTheMacs]);
}

export function useIsOffered(feature: BackendFeature): boolean {
  return !useMissingBackendFeatures().includes(feature);
}

export function useLabels() {
  const { data, loading, error, refetch } = useResource('labels');
  return useMemo(
    () => ({ labels: data, isLoading: loading, error: error?.message ?? null, refresh: refetch }),
    [data, loading, error, refetch],
  );
}

export function useLlmConnections() {
  const { data, refetch } = useResource('llmConnections');
  return useMemo(() => ({ llmConnections: data, refreshLlmConnections: refetch }), [data, refetch]);
}

export const useIntegrations = () => useResource('integrations');

/**
 * For what offers to sign in again, or names an account: an app may have refused an agent a moment ago, or be listed with
 * another mailbox since, of which no push tells.
 */
export function useFreshIntegrations() {
  const integrations = useRefetchedOnReturn('integrations');
  const { refetch } = integrations;
  useEffect(() => void refetch(), [refetch]);
  return integrations;
}
