import { motion, useReducedMotion } from 'motion/react';
import { AppLogoMark } from './app-logo-mark';

/** Covers the window while the shell starts. It needs an `AnimatePresence` above it to fade out. */
export function SplashScreen() {
  const reducedMotion = useReducedMotion();
  return (
    <motion.div
      data-testid="splash-screen"
      className="fixed inset-0 z-splash flex items-center justify-center bg-background"
      exit={{ opacity: 0, pointerEvents: 'none' }}
      transition={{ duration: reducedMotion ? 0 : 0.5, ease: 'easeOut' }}
    >
      <motion.div
        initial={{ scale: 1.5, opacity: 1 }}
        exit={{ scale: 3, opacity: 0 }}
        transition={{ duration: reducedMotion ? 0 : 0.2, ease: [0.16, 1, 0.3, 1] }}
      >
        <AppLogoMark className="size-8 text-muted-foreground" />
      </motion.div>
    </motion.div>
  );
}
