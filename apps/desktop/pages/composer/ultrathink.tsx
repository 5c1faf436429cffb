/*
 * Draws the two signs that Ultrathink is on: a button that turns it off, and a glow over the
 * surrounding box. Neither holds the setting; the caller passes it in or decides when to render.
 */
import { X } from 'lucide-react';
import { AnimatePresence, motion } from 'motion/react';

export function UltrathinkRow({ onRemove }: { onRemove: () => void }) {
  return (
    <div className="mb-2 flex">
      <button
        type="button"
        title="Turn off Ultrathink"
        className="input-container focus-ring flex h-7.5 items-center gap-1.5 rounded-lg pr-2 pl-2.5 font-medium text-xs"
        onClick={onRemove}
      >
        Ultrathink
        <X className="size-3 text-muted-foreground" />
      </button>
    </div>
  );
}

/**
 * `AnimatePresence` stays mounted while its child comes and goes, so the glow can fade out before
 * it leaves the DOM. The layer ignores the pointer, so clicks reach what lies beneath.
 */
export function UltrathinkGlow({ enabled }: { enabled: boolean }) {
  return (
    <AnimatePresence>
      {enabled && (
        <motion.div
          className="pointer-events-none absolute inset-0 z-local rounded-[inherit]"
          initial={{ opacity: 0 }}
          animate={{ opacity: 1 }}
          exit={{ opacity: 0 }}
          transition={{ duration: 0.3 }}
        >
          <div className="ultrathink-glow size-full rounded-[inherit]" />
        </motion.div>
      )}
    </AnimatePresence>
  );
}
