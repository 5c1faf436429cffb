/*
 * Mounts the top of the interface and starts what runs once per window: the app's initialisation,
 * the handset handlers and a delayed beacon to the main process. Below it, AppShellGate picks the
 * screen, while the toaster stays mounted beside it whichever screen that is.
 */
import { delay } from '@ostral/core/async/delay';
import { MotionConfig } from 'motion/react';
import { useEffect } from 'react';
import { ipcClient } from '../bridge-client/ipc-client';
import {
  handleHandsetDoublePress,
  handleHandsetSinglePress,
  setHandsetNewChatHandler,
} from '../dictation/handset/handset-controller';
import { usePopHandset } from '../dictation/handset/use-pop-handset';
import { sessionStore } from '../stores/session/session-store';
import { useResolvedThemeMode } from '../theme/theme-hooks';
import { AppToaster } from '../ui/app-toaster';
import { AppShellGate } from './app-shell-gate';
import { initApp } from './init-app';

const SMOKE_BEACON_DELAY_MS = 100;

export function AppRoot() {
  const mode = useResolvedThemeMode();
  // React runs the effects of children first, so those of the initially mounted AppShellGate have
  // run before initApp is called. The empty list keeps it to once per mount.
  useEffect(initApp, []);
  // openNewChat is called on the store at the time of the press, so it keeps its receiver.
  useEffect(() => setHandsetNewChatHandler(() => sessionStore.openNewChat()), []);
  usePopHandset({ onSinglePress: handleHandsetSinglePress, onDoublePress: handleHandsetDoublePress });
  useEffect(() => delay(() => ipcClient.smokeRendererBeacon(), SMOKE_BEACON_DELAY_MS), []);
  return (
    <MotionConfig reducedMotion="user">
      <AppShellGate />
      <AppToaster theme={mode} />
    </MotionConfig>
  );
}
