import { AnimatePresence, motion } from 'motion/react';
import { Kbd } from '../../ui/kbd';

export function EscapeInterruptHint({ isVisible }: { isVisible: boolean }) {
  return (
    // It is there before its text, or a screen reader would not speak it.
    <output className="contents">
      <AnimatePresence>
        {isVisible && (
          <motion.span
            className="absolute inset-0 z-local flex items-center justify-center rounded-b-[10px] bg-[color-mix(in_oklab,var(--info)_10%,var(--background))] text-info-text text-sm shadow-tinted [--shadow-color:var(--info)]"
            initial={{ opacity: 0 }}
            animate={{ opacity: 1 }}
            exit={{ opacity: 0 }}
            transition={{ duration: 0.15 }}
          >
            <span>
              Press <Kbd>Esc</Kbd> again to interrupt
            </span>
          </motion.span>
        )}
      </AnimatePresence>
    </output>
  );
}
