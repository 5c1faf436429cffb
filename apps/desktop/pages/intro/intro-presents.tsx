/*
 * Plays the opening scene of the intro as a chain of stages, text, logo, icons and done, in which
 * the end of one part starts the next. The later tagline's entrance starts the hold before the
 * logo, the logo's entrance starts the hold before the icons, and the icons report their own end
 * through `finish`. The track and the taglines share `backdrop`, so they fade out together once
 * the icons start, while the logo stays in place to the end.
 */
import { motion, useReducedMotion, type Variants } from 'motion/react';
import { useState } from 'react';
import { AppLogoMark } from '../ui/app-logo-mark';
import { IntroAppIcons } from './intro-app-icons';
import { SOFT_EASE_OUT, useSceneDelay } from './scene-timing';
import { RunningTrackCanvas } from './track/running-track-canvas';

/**
 * Counted from the end of the later tagline's entrance: 2.5 s of delay, 0.5 s of rise and this
 * hold bring the logo at about 4.3 s.
 */
const TAGLINE_HOLD_MS = 1300;
const LOGO_HOLD_MS = 1600;

function entrance(delay: number, rise: number): Variants {
  return {
    waiting: { opacity: 0, y: rise },
    shown: { opacity: 1, y: 0, transition: { duration: 0.5, delay, ease: 'easeOut' } },
    gone: { opacity: 0, y: 0, transition: { duration: 0.5 } },
  };
}

/** The track and the taglines, then the logo, then the apps that fly into it. */
export function IntroPresents({ onEnd }: { onEnd: () => void }) {
  const [stage, setStage] = useState<'text' | 'logo' | 'icons' | 'done'>('text');
  const after = useSceneDelay();
  const reducedMotion = useReducedMotion();
  // Motion reports completion for the fade to `gone` as well, which is why the tagline's handler
  // below tests the stage before it starts a timer.
  const backdrop = { initial: 'waiting', animate: stage === 'text' || stage === 'logo' ? 'shown' : 'gone' };

  function finish() {
    setStage('done');
    onEnd();
  }

  return (
    <motion.div
      exit={{ opacity: 0 }}
      transition={{ duration: 0.4 }}
      className="absolute inset-0 grid place-items-center text-center font-serif text-white"
    >
      <motion.div {...backdrop} variants={entrance(1.4, 0)} className="absolute inset-x-0 bottom-[9%] h-3/4">
        {!reducedMotion && <RunningTrackCanvas />}
      </motion.div>
      <motion.p
        {...backdrop}
        variants={entrance(2, 60)}
        className="absolute inset-x-0 bottom-[5%] text-[32px] italic leading-10"
      >
        For performance seekers everywhere
      </motion.p>
      <motion.p
        {...backdrop}
        variants={entrance(2.5, 60)}
        onAnimationComplete={() => stage === 'text' && after(TAGLINE_HOLD_MS, () => setStage('logo'))}
        className="absolute inset-x-0 bottom-[calc(5%+2.75rem)] text-lg text-white/50"
      >
        Made at desks, on trains and around kitchen tables
      </motion.p>
      {stage === 'icons' && <IntroAppIcons onEnd={finish} />}
      {stage !== 'text' && (
        <motion.div
          role="img"
          aria-label="Ostral"
          initial={{ opacity: 0, y: 80 }}
          animate={{ opacity: 1, y: 0 }}
          transition={{ duration: 1, ease: SOFT_EASE_OUT }}
          onAnimationComplete={() => stage === 'logo' && after(LOGO_HOLD_MS, () => setStage('icons'))}
          className="relative grid size-24 place-items-center rounded-[22px] bg-[#1f2433] shadow-2xl ring-1 ring-white/15"
        >
          <AppLogoMark className="size-18" />
        </motion.div>
      )}
    </motion.div>
  );
}
