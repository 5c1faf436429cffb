/*
 * Shows a full-window greeting whose stages follow the controller's phase. The picture rises from
 * below the window, its landing reveals the text and buttons, and a dismissal sends it towards the
 * anchor element while the backdrop fades. The end of that flight reports back to the controller,
 * which then hides the overlay. Accepting and dismissing share this exit.
 */
import { motion } from 'motion/react';
import { type ReactNode, useEffect, useState } from 'react';
import { Button } from '../../ui/button';
import handsetPicture from './handset.svg';
import { playHandsetIntroSound } from './handset-audio';
import {
  acceptHandsetActivation,
  dismissHandsetActivation,
  finishHandsetActivationDismiss,
  getHandsetActivationAnchorRect,
  useHandsetActivationPhase,
} from './handset-controller';

const PICTURE = { width: 200, height: 520 };
/**
 * Keeps the shrinking picture visible on its way when the anchor is narrow or absent: 28 / 200
 * gives a scale of 0.14.
 */
const MIN_TARGET_WIDTH = 28;
const CORNER_INSET = 52;

/** The picture rests with its centre on the middle of the window's bottom edge. */
function flyAwayTarget() {
  const anchor = getHandsetActivationAnchorRect();
  const x = anchor ? anchor.x + anchor.width / 2 : window.innerWidth - CORNER_INSET;
  const y = anchor ? anchor.y + anchor.height / 2 : window.innerHeight - CORNER_INSET;
  const scale = Math.max(MIN_TARGET_WIDTH, anchor?.width ?? 0) / PICTURE.width;
  // Offsets are relative to the resting point, not the window's corner. In a window of 1200 by 800
  // without an anchor, the target is (1148, 748), so x is 548 and y is -52.
  return { x: x - window.innerWidth / 2, y: y - window.innerHeight, scale, opacity: 0 };
}

function Reveal({ delay, children }: { delay: number; children: ReactNode }) {
  return (
    <motion.div
      initial={{ opacity: 0, y: 10, filter: 'blur(8px)' }}
      animate={{ opacity: 1, y: 0, filter: 'blur(0px)' }}
      transition={{ delay, duration: 0.42 }}
    >
      {children}
    </motion.div>
  );
}

/**
 * The picture's animation drives the sequence, as its completion either sets hasLanded or finishes
 * the dismissal. It starts half its height lower, at y 260, which puts its top edge level with the
 * window's bottom.
 */
function ActivationOverlay({ isDismissing }: { isDismissing: boolean }) {
  const [hasLanded, setLanded] = useState(false);
  // The cleanup closes the chime's audio context as soon as dismissal begins or the overlay
  // unmounts.
  useEffect(() => (isDismissing ? undefined : playHandsetIntroSound()), [isDismissing]);

  return (
    <div className="fixed inset-0 z-modal overflow-hidden">
      <motion.div
        className="absolute inset-0 flex flex-col items-center justify-end gap-3 bg-radial-[at_bottom] from-45% from-background to-transparent pb-76"
        initial={{ opacity: 0 }}
        animate={{ opacity: isDismissing ? 0 : 1 }}
        transition={{ duration: 0.3 }}
      >
        {hasLanded && (
          <>
            <Reveal delay={0}>
              <h2 className="font-semibold text-2xl">Hello Operator</h2>
            </Reveal>
            <Reveal delay={0.6}>
              <p className="text-lg text-muted-foreground">You were born to lead, not to type.</p>
            </Reveal>
            <Reveal delay={1.4}>
              <div className="mt-3 flex gap-2">
                <Button onClick={acceptHandsetActivation}>Tap to talk now</Button>
                <Button variant="ghost" onClick={dismissHandsetActivation}>
                  Dismiss
                </Button>
              </div>
            </Reveal>
          </>
        )}
      </motion.div>
      <motion.img
        src={handsetPicture}
        alt=""
        {...PICTURE}
        className="-translate-1/2 pointer-events-none absolute top-full left-1/2"
        initial={{ y: PICTURE.height / 2, rotate: -8 }}
        animate={isDismissing ? flyAwayTarget() : { y: 0, rotate: 0 }}
        transition={isDismissing ? { duration: 0.48 } : { duration: 1.1, ease: 'backOut' }}
        onAnimationComplete={() => (isDismissing ? finishHandsetActivationDismiss() : setLanded(true))}
      />
    </div>
  );
}

/** Greets the user when the handset is plugged in. */
export function PopHandsetActivation() {
  const phase = useHandsetActivationPhase();
  // The overlay stays mounted through dismissing, because removing it earlier would cut off the
  // exit animation and its completion callback.
  return phase === 'hidden' ? null : <ActivationOverlay isDismissing={phase === 'dismissing'} />;
}
