/*
 * Runs the first-run film through three phases: the opening titles, the mock chat and the mock
 * window. Each scene's end callback sets the next phase, and AnimatePresence in wait mode lets one
 * scene finish its exit before the next one enters. Once the mock window has landed, its rectangle
 * is handed over through the IPC client. The soundtrack runs alongside on its own timer and does
 * not steer the phases.
 */
import type { Rectangle } from '@ostral/contract/rectangle';
import { AnimatePresence, motion } from 'motion/react';
import { useEffect, useState, useSyncExternalStore } from 'react';
import { ipcClient } from '../bridge-client/ipc-client';
import { cn } from '../ui/cn';
import { subscribeToResize } from '../ui/subscribe-to-resize';
import { IntroMockChat } from './intro-mock-chat';
import { IntroMockWindow } from './intro-mock-window';
import { type IntroParams, mockWindowSize, type Size } from './intro-params';
import { IntroPresents } from './intro-presents';
import onboardingTrack from './onboarding_track.wav';

const SOUND_DELAY_MS = 1455;

/**
 * The cleanup covers both cases: clearing the timer stops a sound that has not begun, and pausing
 * stops one that has. Without it the track would play on after the overlay is gone.
 */
function useSoundtrack(): void {
  useEffect(() => {
    const audio = new Audio(onboardingTrack);
    // The autoplay rules may refuse it, and the film does not need it.
    const timer = setTimeout(() => audio.play().catch(() => {}), SOUND_DELAY_MS);
    return () => {
      clearTimeout(timer);
      audio.pause();
      audio.removeAttribute('src');
    };
  }, []);
}

/**
 * Width and height are separate snapshots because useSyncExternalStore compares them by identity.
 * One snapshot that built a new object on each read would always look changed and keep rendering.
 */
function useViewport(): Size {
  return {
    width: useSyncExternalStore(subscribeToResize, () => window.innerWidth),
    height: useSyncExternalStore(subscribeToResize, () => window.innerHeight),
  };
}

/**
 * The coordinates are relative to this window's viewport, and the reply is not awaited.
 */
function handOff(rectangle: Rectangle): void {
  void ipcClient.introHandoff(rectangle);
}

/** The first-run film. Its colours are fixed, as it plays over the darkened desktop whatever the theme. */
export function IntroOverlay({ params }: { params: IntroParams }) {
  // Moves forward only. The backdrop begins to fade as soon as this becomes `window`, while the
  // chat is still playing its exit.
  const [phase, setPhase] = useState<'presents' | 'mock-ui' | 'window'>('presents');
  // Feeds the size of the mock window, which is capped at 1400 by 900. A viewport of 1280 by 800
  // with insets of 25 and 75 gives 1280 by 700.
  const viewport = useViewport();
  useSoundtrack();

  return (
    <div
      className={cn(
        'pointer-events-none fixed inset-0 cursor-default select-none overflow-hidden caret-transparent',
        params.opaque && 'bg-[#8791ab]',
      )}
    >
      <motion.div
        className="absolute inset-0 bg-linear-to-t from-black/85 to-black/12"
        initial={{ opacity: 0 }}
        animate={{ opacity: phase === 'window' ? 0 : 1 }}
        transition={{ duration: 1.5, ease: 'easeOut' }}
      />
      <div
        className="perspective-[1400px] absolute inset-x-0 flex items-center justify-center"
        style={{ top: params.topInset, bottom: params.bottomInset }}
      >
        <AnimatePresence mode="wait">
          {phase === 'presents' && <IntroPresents key="presents" onEnd={() => setPhase('mock-ui')} />}
          {phase === 'mock-ui' && <IntroMockChat key="mock-ui" onEnd={() => setPhase('window')} />}
          {phase === 'window' && (
            <IntroMockWindow
              key="window"
              {...mockWindowSize(viewport, params)}
              platform={params.platform}
              onLanded={handOff}
            />
          )}
        </AnimatePresence>
      </div>
    </div>
  );
}
