import { useRouteMatch } from '../../routes/navigation';
import { useAppStore } from '../../stores/app/app-store';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { MainWindowLayout } from '../layout/main-window-layout';
import { RouteScreen } from './route-screen';

/** Sign-in and onboarding fill the window. Every other screen stands in the main layout, and needs a ready shell. */
export function RouteOutlet() {
  const match = useRouteMatch();
  const isReady = useAppStore((state) => state.shellPhase === 'ready');
  const workspaceId = useActiveWorkspaceId();
  if (!match) return null;
  if (match.kind === 'login' || match.kind === 'onboarding') return <RouteScreen match={match} />;
  if (!isReady) return null;
  return (
    <MainWindowLayout>
      {/* No screen carries its state into another workspace. */}
      <RouteScreen key={workspaceId} match={match} />
    </MainWindowLayout>
  );
}
