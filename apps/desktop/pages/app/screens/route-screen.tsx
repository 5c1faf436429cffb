import type { WindowRouteMatch } from '@ostral/contract/routes/window-route';
import { type ComponentType, createElement, Suspense } from 'react';
import { useLocation } from '../../routes/navigation';
import { routeBoundary } from '../../routes/route-boundaries';
import type { RouteScreenProps } from '../../routes/route-screen-props';
import { errorBoundaryReporter } from '../../telemetry/error-reporter';
import { PageColumn } from '../../ui/page-column';
import { SectionErrorBoundary } from '../../ui/section-error-boundary';
import { ROUTE_SCREENS } from './route-screens';

function screenOf<Kind extends WindowRouteMatch['kind']>(kind: Kind, props: RouteScreenProps<Kind>) {
  const Screen: ComponentType<RouteScreenProps<Kind>> = ROUTE_SCREENS[kind];
  return createElement(Screen, props);
}

/** The routed screen. One that throws shows a card in its place, until Retry or the next route. */
export function RouteScreen({ match }: { match: WindowRouteMatch }) {
  const pathname = useLocation((location) => location.pathname);
  const boundary = routeBoundary(match.kind);
  return (
    <PageColumn>
      <SectionErrorBoundary
        {...boundary}
        resetKeys={[pathname]}
        onError={errorBoundaryReporter(boundary.boundaryId)}
      >
        <Suspense>{screenOf(match.kind, { match })}</Suspense>
      </SectionErrorBoundary>
    </PageColumn>
  );
}
