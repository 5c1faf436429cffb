/*
 * Derives the window's view flags from the kind of its current route and a feature gate.
 */
import { useMemo } from 'react';
import { getRouteViewFlags, type RouteViewFlags } from '../keyboard/route-view-flags';
import { useFeatureGate } from '../stores/data/data-hooks';
import { useLocation } from './navigation';

/** Which area of the application the window shows. */
export function useRouteViewState(): RouteViewFlags {
  // Selects just the kind, so moving from one session to another does not render again on this
  // account. It is null before the first route.
  const kind = useLocation(({ match }) => match?.kind ?? null);
  const tasksHomeEnabled = useFeatureGate('tasksAlpha');
  return useMemo(() => getRouteViewFlags(kind, tasksHomeEnabled), [kind, tasksHomeEnabled]);
}
