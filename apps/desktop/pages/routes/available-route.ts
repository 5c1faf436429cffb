import { splitWindowRoute } from '@ostral/contract/routes/route-text';
import { normalizeWindowRoute } from '@ostral/contract/routes/window-route';
import {
  getLocalFeatureGateForRoute,
  isLocalFeatureGateEnabledFromConfig,
  type LocalFeatureGateConfig,
} from '@ostral/core/gates/local-feature-gates';

/** The canonical route, or the session list when a feature gate that is off owns it (as it does the default). */
export function resolveAvailableRoute(route: string, config: LocalFeatureGateConfig | null): string {
  const canonical = normalizeWindowRoute(route);
  const [, section] = splitWindowRoute(canonical).pathname.split('/');
  const gate = getLocalFeatureGateForRoute(`/${section}`);
  return gate && !isLocalFeatureGateEnabledFromConfig(gate, config) ? '/sessions' : canonical;
}
