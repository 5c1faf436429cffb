/*
 * Decides what fills the window from the start-up error, the shell phase, the sign-in state and
 * the active workspace. An error wins over everything. Otherwise the splash screen covers booting,
 * reconciling and a signed-in window without a workspace, and the shell is mounted once none of
 * these holds.
 */
import { AnimatePresence } from 'motion/react';
import { useEffect, useRef } from 'react';
import { useAppStore } from '../stores/app/app-store';
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';
import { rendererErrorReporter } from '../telemetry/error-reporter';
import { SplashScreen } from '../ui/splash-screen';
import { FailureScreen } from './failure-screen';
import { ReadyShell } from './ready-shell';

const NO_WORKSPACE = '[App] Ready shell attempted to render without a reconciled workspace context';

/** Chooses between the start-up error, the splash screen and the shell. */
export function AppShellGate() {
  const initError = useAppStore((state) => state.initError);
  const phase = useAppStore((state) => state.shellPhase);
  const isSignedIn = useAppStore((state) => state.auth.status === 'authenticated');
  const workspaceId = useActiveWorkspaceId();
  // Signed-out users may reach the shell without a workspace; only for signed-in ones is its
  // absence an error.
  const lacksWorkspace = phase === 'ready' && isSignedIn && !workspaceId;

  // A ref, since the state can come and go while the gate is mounted, and only its first
  // occurrence is to be reported.
  const hasReported = useRef(false);
  useEffect(() => {
    if (!lacksWorkspace || hasReported.current) return;
    hasReported.current = true;
    rendererErrorReporter.reportError(NO_WORKSPACE, new Error(NO_WORKSPACE), {
      'error.type': 'ready_shell_without_workspace_context',
    });
  }, [lacksWorkspace]);

  // Must stay below the hooks, which React needs to run in the same order on every render.
  if (initError !== null) return <FailureScreen title="Failed to start" message={initError} action="Retry" />;
  const isStarting = phase === 'booting' || phase === 'reconciling_context' || lacksWorkspace;
  // AnimatePresence stays mounted itself, so the splash screen can play an exit animation after
  // isStarting turns false, while the shell is already mounted beside it.
  return (
    <>
      {!isStarting && <ReadyShell />}
      <AnimatePresence>{isStarting && <SplashScreen />}</AnimatePresence>
    </>
  );
}
