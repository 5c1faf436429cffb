/*
 * Draws a collapsible section with a sticky header, which is also a drop target. The caller owns
 * the open state: the header reports clicks through `onToggle`, and the new `isOpen` comes back as
 * a prop to both header and body. The outer element carries `data-session-group`, by which the
 * unread pills learn that a sticky header covers the top of the pane.
 */
import { useDroppable } from '@dnd-kit/core';
import { ChevronRight, type LucideIcon, Plus } from 'lucide-react';
import { AnimatePresence, motion } from 'motion/react';
import type { ReactNode } from 'react';
import { cn } from '../ui/cn';
import { IconButton } from '../ui/icon-button';

/** The key of the "Your sessions" group. A label id is a slug, so none can equal it. */
export const UNLABELED_GROUP = '__unlabeled__';

interface SessionGroupHeaderProps {
  label: string;
  icon: LucideIcon;
  isOpen: boolean;
  /** Shown while the group is closed. */
  status: ReactNode;
  onToggle: () => void;
  /**
   * Without it the header has no button for a new session.
   */
  onCreateSession?: () => void;
}

function SessionGroupHeader({
  label,
  icon: Icon,
  isOpen,
  status,
  onToggle,
  onCreateSession,
}: SessionGroupHeaderProps) {
  // The height `h-7` is 28 pixels at the usual root size. The pills repeat that number as
  // `GROUP_HEADER_HEIGHT`, so the two have to change together.
  return (
    <div className="group/header sidebar-surface sticky top-0 z-local flex h-7 items-center pr-1 text-muted-foreground">
      <button
        type="button"
        aria-label={`Toggle ${label}`}
        aria-expanded={isOpen}
        className="focus-ring flex h-full min-w-0 flex-1 items-center gap-2 rounded-md pl-2.5 font-medium text-xs ring-inset hover:text-foreground"
        onClick={onToggle}
      >
        <Icon className="size-3.5 shrink-0" />
        <span className="truncate capitalize">{label}</span>
      </button>
      {onCreateSession && (
        <IconButton
          size="sm"
          label={`New session in ${label}`}
          className="opacity-0 focus-visible:opacity-100 group-hover/header:opacity-100"
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => {
            // Opens a closed group first, so that the new session does not land out of sight. An
            // open one must not be toggled, or it would close.
            if (!isOpen) onToggle();
            onCreateSession();
          }}
        >
          <Plus />
        </IconButton>
      )}
      {!isOpen && <span className="flex shrink-0 items-center gap-2 px-1">{status}</span>}
      <IconButton
        size="sm"
        label={`${isOpen ? 'Collapse' : 'Expand'} ${label}`}
        tooltip={null}
        tabIndex={-1}
        onClick={onToggle}
      >
        <ChevronRight className={cn('transition-transform', isOpen && 'rotate-90')} />
      </IconButton>
    </div>
  );
}

function SessionGroupBody({ isOpen, children }: { isOpen: boolean; children: ReactNode }) {
  // A closed group's rows leave the DOM once the exit animation ends, so the pills can't find
  // them. `initial={false}` keeps groups that are open from the start from unfolding on the first
  // render.
  return (
    <AnimatePresence initial={false}>
      {isOpen && (
        <motion.div
          className="overflow-hidden"
          initial={{ height: 0 }}
          animate={{ height: 'auto' }}
          exit={{ height: 0 }}
          transition={{ duration: 0.15 }}
        >
          {children}
        </motion.div>
      )}
    </AnimatePresence>
  );
}

/** A collapsible group of rows, onto which a row can be dropped. */
export function SessionGroup({
  groupKey,
  children,
  ...header
}: SessionGroupHeaderProps & { groupKey: string; children: ReactNode }) {
  // The group's key doubles as the drop id, so it has to be unique among the drop targets. The ref
  // sits on the outer element, which lets a closed group take a drop on its header.
  const { setNodeRef, isOver } = useDroppable({ id: groupKey });
  return (
    // biome-ignore lint/a11y/useSemanticElements: a group of sessions, not of form fields
    <div
      ref={setNodeRef}
      role="group"
      aria-label={header.label}
      data-session-group
      className={cn(
        'mb-1.5 rounded-md',
        isOver && 'opacity-50 outline-dashed outline-1 outline-foreground -outline-offset-1',
      )}
    >
      <SessionGroupHeader {...header} />
      <SessionGroupBody isOpen={header.isOpen}>{children}</SessionGroupBody>
    </div>
  );
}
