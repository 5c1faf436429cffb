/*
 * Animates an outer aside between 0 and the width from useSessionListWidth, while an inner div
 * keeps the full width, so the content is clipped and does not reflow as the column slides. The
 * children stay mounted when hidden; inert keeps the focus out of them. In a narrow window the
 * column is positioned absolutely and has no resize handle. The inner div also publishes
 * --sidebar-width, which the update card inside it reads.
 */
import { motion } from 'motion/react';
import type { ReactNode } from 'react';
import { useAppStore } from '../stores/app/app-store';
import { cn } from '../ui/cn';
import { useSessionListWidth } from './use-session-list-width';

/**
 * With a mass of 1, critical damping is 2 × √600 ≈ 49, so the width settles without overshooting.
 */
const SPRING = { type: 'spring', stiffness: 600, damping: 49 } as const;

/** The sidebar's column: it slides in and out, and its right edge resizes it. */
export function SidebarContainer({ isShown, children }: { isShown: boolean; children: ReactNode }) {
  const isWindowNarrow = useAppStore((state) => state.isWindowNarrow);
  // While isResizing is true the transition lasts 0 seconds, so the edge stays under the pointer
  // instead of springing after it.
  const { sessionListWidth, isResizing, startResize, resizeBy } = useSessionListWidth();
  return (
    <>
      <motion.aside
        aria-label="Session sidebar"
        aria-hidden={!isShown}
        inert={!isShown}
        className={cn(
          'shrink-0 overflow-hidden',
          isWindowNarrow && 'sidebar-surface absolute inset-y-0 left-0 z-panel shadow-modal-small',
        )}
        initial={false}
        animate={{ width: isShown ? sessionListWidth : 0, opacity: isShown ? 1 : 0 }}
        transition={isResizing ? { duration: 0 } : SPRING}
      >
        <div
          className="flex h-full w-(--sidebar-width) flex-col"
          style={{ '--sidebar-width': `${sessionListWidth}px` }}
        >
          {children}
        </div>
      </motion.aside>
      {isShown && !isWindowNarrow && (
        <button
          type="button"
          aria-label="Resize session list"
          className="group titlebar-no-drag relative z-panel w-0 shrink-0 cursor-col-resize outline-none before:absolute before:-inset-x-1.5 before:inset-y-0"
          onMouseDown={startResize}
          onKeyDown={({ key }) => {
            // From 280, one ArrowLeft gives 260, and another leaves it there, because resizeBy
            // clamps.
            if (key === 'ArrowLeft' || key === 'ArrowRight') resizeBy(key === 'ArrowLeft' ? -20 : 20);
          }}
        >
          <span
            className={cn(
              'absolute inset-y-0 left-0 w-px -translate-x-1/2 bg-border group-hover:w-0.5 group-hover:bg-foreground/20 group-focus-visible:w-0.5 group-focus-visible:bg-ring',
              isResizing && 'w-0.5 bg-foreground/20',
            )}
          />
        </button>
      )}
    </>
  );
}
