/*
 * Draws the screen of the matched route, guarded by an error boundary and a Suspense that waits
 * for its lazily loaded code. The route's kind picks both the component and the boundary's
 * settings, and a change of pathname resets the boundary. While a new chat is opening, a composer
 * is drawn as well and the routed screen is hidden.
 */
import type { WindowRouteMatch } from '@ostral/contract/routes/window-route';
import { type ComponentType, createElement, Suspense } from 'react';
import { useLocation } from '../../routes/navigation';
import { routeBoundary } from '../../routes/route-boundaries';
import type { RouteScreenProps } from '../../routes/route-screen-props';
import { PassingComposer } from '../../session-page/opening-chat';
import { useOpeningChat } from '../../stores/session/open-new-chat';
import { errorBoundaryReporter } from '../../telemetry/error-reporter';
import { cn } from '../../ui/cn';
import { PageColumn } from '../../ui/page-column';
import { SectionErrorBoundary } from '../../ui/section-error-boundary';
import { ROUTE_SCREENS } from './route-screens';

/**
 * The type parameter ties the component to props of the same kind. Indexed with the whole union,
 * the table would give a union of components whose props TypeScript cannot pair with the match.
 */
function screenOf<Kind extends WindowRouteMatch['kind']>(kind: Kind, props: RouteScreenProps<Kind>) {
  const Screen: ComponentType<RouteScreenProps<Kind>> = ROUTE_SCREENS[kind];
  return createElement(Screen, props);
}

/** The routed screen, or a new chat that is on its way. A screen that throws shows a card in its place, until Retry or the next route. */
export function RouteScreen({ match }: { match: WindowRouteMatch }) {
  const pathname = useLocation((location) => location.pathname);
  // While this is set, the routed screen only turns invisible. It stays mounted and keeps its
  // state.
  const opening = useOpeningChat(({ shown }) => shown);
  const boundary = routeBoundary(match.kind);
  return (
    <PageColumn className="relative">
      <div className={cn('contents', opening && 'invisible')}>
        <SectionErrorBoundary
          {...boundary}
          resetKeys={[pathname]}
          onError={errorBoundaryReporter(boundary.boundaryId)}
        >
          <Suspense>{screenOf(match.kind, { match })}</Suspense>
        </SectionErrorBoundary>
      </div>
      {opening && <PassingComposer key={opening.key} chat={opening} />}
    </PageColumn>
  );
}
