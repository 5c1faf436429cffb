/*
 * Flies a row of app icons from below the window to its centre while they shrink and fade. Each
 * icon runs on its own delay and counts its landing in a shared ref, and the last one to land
 * calls `onEnd`.
 */
import { motion } from 'motion/react';
import { useRef } from 'react';
import { type Brand, BrandMark } from '../onboarding/brand-mark';
import { SOFT_EASE_OUT } from './scene-timing';

/**
 * The last icon leaves after 1.9 seconds, so the scene ends about 3.1 seconds after it starts.
 */
const FLIGHT_SECONDS = 1.2;

/** `start` is a percentage of the window's width. They leave ever closer together. */
const APP_ICONS: { brand: Brand; start: number; delay: number }[] = [
  { brand: 'chrome', start: 2, delay: 0 },
  { brand: 'gmail', start: 98, delay: 0.28 },
  { brand: 'google-calendar', start: 80, delay: 0.54 },
  { brand: 'google-drive', start: 70, delay: 0.78 },
  { brand: 'linkedin', start: 60, delay: 1 },
  { brand: 'instagram', start: 50, delay: 1.2 },
  { brand: 'messages', start: 40, delay: 1.38 },
  { brand: 'teams', start: 34, delay: 1.54 },
  { brand: 'excel', start: 29, delay: 1.68 },
  { brand: 'word', start: 25, delay: 1.8 },
  { brand: 'onedrive', start: 22, delay: 1.9 },
];

export function IntroAppIcons({ onEnd }: { onEnd: () => void }) {
  // A ref, because the count is not drawn and should not cause a render.
  const landed = useRef(0);

  function countLanding() {
    landed.current += 1;
    if (landed.current === APP_ICONS.length) onEnd();
  }

  // The class centres each icon, so x and y are offsets from the centre: a `start` of 2 in a
  // window 1000px wide gives x = -480. Opacity holds at 1 for the first fifth of the flight, 0.24
  // seconds, and then fades.
  return APP_ICONS.map(({ brand, start, delay }) => (
    <motion.div
      key={brand}
      initial={{ opacity: 1, scale: 2.8, x: ((start - 50) / 100) * window.innerWidth, y: window.innerHeight }}
      animate={{ opacity: [1, 1, 0], scale: 0.4, x: 0, y: 0 }}
      transition={{
        duration: FLIGHT_SECONDS,
        delay,
        ease: SOFT_EASE_OUT,
        opacity: { duration: FLIGHT_SECONDS, delay, times: [0, 0.2, 1], ease: 'easeIn' },
      }}
      onAnimationComplete={countLanding}
      className="absolute inset-0 m-auto grid size-24 place-items-center rounded-[22px] bg-white shadow-xl"
    >
      <BrandMark brand={brand} className="size-14" />
    </motion.div>
  ));
}
