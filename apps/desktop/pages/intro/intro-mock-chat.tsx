/*
 * Plays a scripted conversation one line after another. All lines are mounted from the start, and
 * `step` is the highest index that is active. When a line lands, its hold time begins, after which
 * the next line is activated or, after the last, `onEnd` is called.
 */
import { motion } from 'motion/react';
import { type ReactNode, useRef, useState } from 'react';
import { BrandMark } from '../onboarding/brand-mark';
import { AppLogoMark } from '../ui/app-logo-mark';
import { IntroAgentLine, IntroChatLine } from './intro-chat-lines';
import { useSceneDelay } from './scene-timing';

/**
 * `as const` keeps `lg` a literal type, which the `iconSize` of a line requires.
 */
const AGENT = { icon: <AppLogoMark />, iconSize: 'lg' } as const;

/** A line without an icon is the user's. `holdMs` is the wait after it has landed. */
const LINES: { text: string; holdMs: number; icon?: ReactNode; iconSize?: 'lg' }[] = [
  { text: 'Hey Ostral, how are our customers doing?', holdMs: 1800 },
  {
    ...AGENT,
    text: "Let me check. I'll scan your email, company Instagram DMs, and shared Slack channels.",
    holdMs: 2200,
  },
  { icon: <BrandMark brand="gmail" className="size-5" />, text: 'Checking Email', holdMs: 130 },
  { icon: <BrandMark brand="slack" className="size-5" />, text: 'Checking Slack', holdMs: 130 },
  { icon: <BrandMark brand="instagram" className="size-5" />, text: 'Checking Instagram', holdMs: 130 },
  {
    ...AGENT,
    text: "Everyone is doing well! Acme Co. had a question. I've drafted a response for you to review.",
    holdMs: 3000,
  },
];

export function IntroMockChat({ onEnd }: { onEnd: () => void }) {
  const [step, setStep] = useState(0);
  // Keeps a repeated landing of the last line from calling `onEnd` twice.
  const hasEnded = useRef(false);
  const after = useSceneDelay();

  // Taking the maximum means a late or repeated call cannot move the chat backwards: at step 4, a
  // call for index 1 leaves it at 4. Of the six lines, index 4 activates the last and index 5 ends
  // the scene.
  function moveOnFrom(index: number) {
    if (index < LINES.length - 1) {
      setStep((current) => Math.max(current, index + 1));
    } else if (!hasEnded.current) {
      hasEnded.current = true;
      onEnd();
    }
  }

  return (
    <motion.div
      initial={{ opacity: 0 }}
      animate={{ opacity: 1 }}
      transition={{ duration: 0.4 }}
      className="flex w-full max-w-[672px] flex-col gap-4 px-8"
    >
      {LINES.map(({ text, holdMs, icon, iconSize }, index) => {
        const line = {
          text,
          active: step >= index,
          exitIndex: index,
          // The hold starts at the landing, so a line held for 130 ms is followed by the next
          // about 730 ms after it began to move.
          onLanded: () => after(holdMs, () => moveOnFrom(index)),
        };
        // The text is also the key, so no two lines may read the same.
        return icon ? (
          <IntroAgentLine key={text} icon={icon} iconSize={iconSize} {...line} />
        ) : (
          <IntroChatLine key={text} {...line} />
        );
      })}
    </motion.div>
  );
}
