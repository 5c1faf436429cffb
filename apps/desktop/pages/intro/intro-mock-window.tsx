/*
 * Flies a mock of the welcome page into its place and then reports the rectangle it covers on
 * screen. The animation's end schedules the measurement, which reads the element through a ref and
 * passes the result to `onLanded` a single time.
 */
import type { Rectangle } from '@ostral/contract/rectangle';
import { frame, motion } from 'motion/react';
import { useRef } from 'react';
import { OnboardingWelcomePageView } from '../onboarding/welcome/onboarding-welcome-page-view';
import type { Size } from './intro-params';

const WINDOW_BUTTON_COLORS = ['#ff5f57', '#febc2e', '#28c840'];

interface IntroMockWindowProps extends Size {
  /**
   * Only `darwin` gets the three coloured window buttons drawn over the page.
   */
  platform: string;
  onLanded: (rectangle: Rectangle) => void;
}

/** A picture of the first real window, which lands where that window is then opened. */
export function IntroMockWindow({ width, height, platform, onLanded }: IntroMockWindowProps) {
  const element = useRef<HTMLDivElement>(null);
  const hasLanded = useRef(false);

  function reportLanding() {
    // The callback runs a little after the animation ends, when the element may already be gone,
    // and a second completion must not report again.
    if (!element.current || hasLanded.current) return;
    hasLanded.current = true;
    // The measured box includes transforms. Taken at the start of the flight, a window 1400px wide
    // would measure 2380px because of the 1.7 scale.
    const landed = element.current.getBoundingClientRect();
    onLanded({ x: landed.x, y: landed.y, width: landed.width, height: landed.height });
  }

  // `inert` keeps the mock page out of reach of clicks, focus and assistive technology, as it is
  // only a picture.
  return (
    <motion.div
      ref={element}
      inert
      initial={{ opacity: 0, scale: 1.7, y: 0.75 * height }}
      animate={{ opacity: 1, scale: 1, y: 0 }}
      transition={{ duration: 1.2, ease: 'easeOut' }}
      // Measured only once the last frame of the flight has been written.
      onAnimationComplete={() => frame.postRender(reportLanding)}
      style={{ width, height }}
      className="relative shrink-0 overflow-hidden rounded-[10px] bg-background shadow-[0_40px_100px_-20px_rgb(0_0_0/0.7),0_0_0_0.5px_rgb(0_0_0/0.5)]"
    >
      <OnboardingWelcomePageView activeTab="write-proposal" />
      {platform === 'darwin' && (
        <div className="absolute top-[18px] left-[18px] flex gap-2">
          {WINDOW_BUTTON_COLORS.map((background) => (
            <span key={background} className="size-3 rounded-full" style={{ background }} />
          ))}
        </div>
      )}
    </motion.div>
  );
}
