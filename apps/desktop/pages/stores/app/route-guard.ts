import { resolveAvailableRoute } from '../../routes/available-route';
import { navigate, useLocation } from '../../routes/navigation';
import {
  resolveAuthenticatedRoute,
  resolveUnauthenticatedRoute,
  shouldRedirectToRoute,
} from '../../routes/onboarding-routes';
import { useDataStore } from '../data/data-state';
import { type Unsubscribe, unsubscribeAll, watch } from '../subscriptions';
import { useAppStore } from './app-store';

/** Who empties their name in the settings is asked for it at the next start, not in the middle of something else. */
let hasHadName = false;

/** Keeps the window on the sign-in or onboarding screens for as long as the account's state demands. */
export function enforceRouteGuard(): void {
  const { config } = useDataStore.getState();
  hasHadName ||= config?.hasName === true;
  const { shellPhase, auth } = useAppStore.getState();
  if (shellPhase === 'booting' || shellPhase === 'reconciling_context') return;
  const target =
    shellPhase === 'ready' && auth.status === 'authenticated'
      ? resolveAuthenticatedRoute({ ...config, hasName: hasHadName || config?.hasName })
      : resolveUnauthenticatedRoute(config?.onboardingStep);
  if (shouldRedirectToRoute(target, useLocation.getState().pathname)) navigate(target);
}

function leaveGatedRoute(): void {
  const { route, match } = useLocation.getState();
  const available = resolveAvailableRoute(route, useDataStore.getState().config);
  if (match && available !== route) navigate(available);
}

export function initRouteGuard(): Unsubscribe {
  return unsubscribeAll(
    watch(useAppStore, (state) => state.shellPhase, enforceRouteGuard),
    watch(useDataStore, (state) => state.config?.onboardingStep, enforceRouteGuard),
    watch(useDataStore, (state) => state.config?.hasName, enforceRouteGuard),
    watch(useDataStore, (state) => state.config, leaveGatedRoute),
    useLocation.subscribe(leaveGatedRoute),
  );
}
