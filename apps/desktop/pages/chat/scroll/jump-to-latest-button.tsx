/*
 * Shows a button that scrolls the chat to its latest message while the view is away from the
 * bottom. The store in scroll.stickToBottom decides whether the button exists, and a click calls
 * the scroll object's own scrollToBottom.
 */
import { ArrowDown } from 'lucide-react';
import { AnimatePresence, motion, useReducedMotion } from 'motion/react';
import { useStore } from 'zustand';
import type { ChatScroll } from './chat-scroll';

/**
 * Both the entry's start and the exit's end, so the button rises 8px into place and sinks back the
 * same way.
 */
const HIDDEN = { opacity: 0, y: 8 };

/**
 * raisedBy adds to the button's fixed distance from the bottom edge. The condition sits inside
 * AnimatePresence, which has to stay rendered for the exit animation to play.
 */
export function JumpToLatestButton({ scroll, raisedBy }: { scroll: ChatScroll; raisedBy: number }) {
  const isAtBottom = useStore(scroll.stickToBottom);
  const duration = useReducedMotion() ? 0 : 0.16;
  return (
    <AnimatePresence>
      {!isAtBottom && (
        <motion.button
          type="button"
          aria-label="Jump to latest message"
          className="focus-ring absolute inset-x-0 bottom-3 z-local mx-auto flex size-8 items-center justify-center rounded-full bg-popover-solid text-muted-foreground shadow-medium hover:text-foreground"
          style={{ marginBottom: raisedBy }}
          initial={HIDDEN}
          animate={{ opacity: 1, y: 0 }}
          exit={HIDDEN}
          transition={{ duration, ease: [0.22, 1, 0.36, 1] }}
          onClick={scroll.scrollToBottom}
        >
          <ArrowDown className="size-4" />
        </motion.button>
      )}
    </AnimatePresence>
  );
}
