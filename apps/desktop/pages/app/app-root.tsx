import { delay } from '@ostral/core/async/delay';
import { MotionConfig } from 'motion/react';
import { useEffect } from 'react';
import { ipcClient } from '../bridge-client/ipc-client';
import { useResolvedThemeMode } from '../theme/theme-hooks';
import { AppToaster } from '../ui/app-toaster';
import { AppShellGate } from './app-shell-gate';
import { initApp } from './init-app';

const SMOKE_BEACON_DELAY_MS = 100;

export function AppRoot() {
  const mode = useResolvedThemeMode();
  useEffect(initApp, []);
  useEffect(() => delay(() => ipcClient.smokeRendererBeacon(), SMOKE_BEACON_DELAY_MS), []);
  return (
    <MotionConfig reducedMotion="user">
      <AppShellGate />
      <AppToaster theme={mode} />
    </MotionConfig>
  );
}
