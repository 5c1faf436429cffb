import { GripHorizontal } from 'lucide-react';
import type { ComponentProps } from 'react';
import { cn } from '../ui/cn';
import { returnFocus } from '../ui/focus-trail';
import { PopoverPanel } from '../ui/popover';
import { useDraggablePopover } from './use-draggable-popover';

/** A popover panel that the user can move and resize. */
export function EditPopoverFrame({
  width,
  children,
  ...panel
}: ComponentProps<typeof PopoverPanel> & { width: number }) {
  const {
    popoverRef,
    anchoredSize,
    containerSize,
    dragOffset,
    isDragging,
    handleDragStart,
    handleResizeStart,
  } = useDraggablePopover(width);
  return (
    // The panel only holds the place at the anchor; the frame inside it is what shows, and what takes the pointer.
    <PopoverPanel
      {...panel}
      // Opened from a menu, it has only an anchor for a trigger.
      onCloseAutoFocus={returnFocus}
      className="pointer-events-none! relative bg-transparent p-0 shadow-none backdrop-filter-none!"
      style={anchoredSize}
    >
      <div
        ref={popoverRef}
        className="pointer-events-auto absolute flex flex-col overflow-hidden rounded-xl bg-popover-solid shadow-modal"
        style={{ ...containerSize, left: dragOffset.x, top: dragOffset.y }}
      >
        <button
          type="button"
          tabIndex={-1}
          aria-label="Drag edit popover"
          className={cn(
            'titlebar-no-drag flex h-6 shrink-0 items-center justify-center text-muted-foreground',
            isDragging ? 'cursor-grabbing' : 'cursor-grab',
          )}
          onMouseDown={handleDragStart}
        >
          <GripHorizontal className="size-4" />
        </button>
        {children}
        <button
          type="button"
          tabIndex={-1}
          aria-label="Resize edit popover"
          className="absolute -right-2 -bottom-2 z-sticky size-6 cursor-nwse-resize"
          onMouseDown={handleResizeStart}
        />
      </div>
    </PopoverPanel>
  );
}
