/*
 * Derives the area flags from the matched route and the configuration, so a component renders
 * again when either of the two values changes, not at every navigation.
 */
import { isFeatureCapabilityEnabledFromConfig } from '@ostral/core/gates/feature-capabilities';
import { useMemo } from 'react';
import { useLocation } from '../routes/navigation';
import { useDataStore } from '../stores/data/data-state';
import { getRouteViewFlags, type RouteViewFlags } from './route-view-flags';

/** Which area of the application the window shows. */
export function useRouteViewState(): RouteViewFlags {
  const kind = useLocation(({ match }) => match?.kind ?? null);
  const tasksHomeEnabled = useDataStore(({ config }) =>
    isFeatureCapabilityEnabledFromConfig('tasks.home', config),
  );
  // The same object is returned until then, so it can serve as a dependency.
  return useMemo(() => getRouteViewFlags(kind, tasksHomeEnabled), [kind, tasksHomeEnabled]);
}
