/*
 * Renders a titled section with a count, an optional collapse button and a heading that can be
 * renamed in place. Two pieces of state drive it: `expanded`, which belongs to the section, and
 * the edit state inside `useInlineRename`, which decides whether the header shows the heading or a
 * text field. A committed name goes out through `onRename`, and the new heading appears when the
 * parent passes it back as `label`. `autoEditOnMount` enters the same edit path from an effect
 * instead of from the heading.
 */
import { ChevronDown } from 'lucide-react';
import { motion, useReducedMotion } from 'motion/react';
import { type ReactNode, type SyntheticEvent, useEffect, useState } from 'react';
import { AnimatedCount } from './animated-count';
import { cn } from './cn';
import { Collapsible, LAYOUT_TRANSITION } from './collapse-transition';
import { useInlineRename } from './use-inline-rename';
import { useLatest } from './use-latest';

interface CollapsibleSectionProps {
  label: string;
  count: number;
  collapsible?: boolean;
  defaultExpanded?: boolean;
  leading?: ReactNode;
  trailing?: ReactNode;
  /** Stays visible while the section is closed. */
  persistentChild?: ReactNode;
  children?: ReactNode;
  /**
   * Its result is handed on to `useInlineRename`. A promise of `false` means the name was refused
   * and keeps the field open. Without this callback the heading gets no rename handlers.
   */
  onRename?: (label: string) => unknown;
  /** Starts a rename when the section appears with it, or when it turns true. */
  autoEditOnMount?: boolean;
  onAutoEditConsumed?: () => void;
  className?: string;
  headerClassName?: string;
  headerContentClassName?: string;
  testId?: string;
}

/**
 * Keeps clicks and presses in the rename field from React handlers further up, such as those of a
 * clickable or draggable parent.
 */
const keepFromHeader = (event: SyntheticEvent) => event.stopPropagation();

export function CollapsibleSection({
  label,
  count,
  collapsible = false,
  defaultExpanded = true,
  leading,
  trailing,
  persistentChild,
  children,
  onRename,
  autoEditOnMount,
  onAutoEditConsumed,
  className,
  headerClassName,
  headerContentClassName,
  testId,
}: CollapsibleSectionProps) {
  const reducedMotion = useReducedMotion();
  // `defaultExpanded` counts only on the first render; later changes to it do not open or close
  // the section.
  const [expanded, setExpanded] = useState(defaultExpanded);
  // A section that is not collapsible has no button to open it, so it stays open even with
  // `defaultExpanded={false}`.
  const open = !collapsible || expanded;
  const rename = useInlineRename({ value: label, onCommit: (name) => onRename?.(name) });

  // The effect below calls this through `current`, so it need not list `onRename` or `rename` as
  // dependencies and run again when they change. Without `onRename` it returns before
  // `onAutoEditConsumed`, so the request is not reported as used.
  const autoEdit = useLatest(() => {
    if (!onRename) return;
    rename.startEdit();
    onAutoEditConsumed?.();
  });
  // A flag that stays true starts one edit, not one per render. To ask again, the parent has to
  // turn it false and then true, which is what `onAutoEditConsumed` gives it the chance to do.
  useEffect(() => {
    if (autoEditOnMount) autoEdit.current();
  }, [autoEditOnMount, autoEdit]);

  return (
    <motion.section
      layout={reducedMotion ? false : 'position'}
      transition={LAYOUT_TRANSITION}
      className={className}
      data-testid={testId}
    >
      <div className={cn('group/section flex min-h-9 items-center gap-2', headerClassName)}>
        <span
          aria-hidden={!leading}
          className="-ml-[30px] flex size-[22px] shrink-0 items-center justify-center"
        >
          {leading}
        </span>
        <div className={cn('flex min-w-0 flex-1 items-center gap-2', headerContentClassName)}>
          {rename.editing ? (
            <input
              {...rename.inputProps}
              aria-label={`Rename ${label}`}
              className="field-sizing-content -mx-1 min-w-[2ch] max-w-full rounded-sm px-1 font-semibold text-base outline-none ring-1 ring-ring"
              onClick={keepFromHeader}
              onMouseDown={keepFromHeader}
              onPointerDown={keepFromHeader}
            />
          ) : (
            <h2 className="truncate font-semibold text-base" {...(onRename && rename.triggerProps)}>
              {label}
            </h2>
          )}
          <AnimatedCount
            value={count}
            className="min-w-5 shrink-0 rounded-full bg-muted px-1.5 py-0.5 text-center font-medium text-2xs text-muted-foreground tabular-nums"
          >
            {count}
          </AnimatedCount>
        </div>
        {trailing}
        {collapsible && (
          <button
            type="button"
            aria-expanded={open}
            aria-label={`${open ? 'Collapse' : 'Expand'} ${label}`}
            className="focus-ring flex size-7 shrink-0 items-center justify-center rounded-md text-muted-foreground transition-colors group-hover/section:bg-foreground/5 group-hover/section:text-foreground"
            onClick={() => setExpanded(!expanded)}
          >
            <ChevronDown className={cn('size-4 transition-transform', !open && '-rotate-90')} />
          </button>
        )}
      </div>
      {persistentChild}
      <Collapsible open={open}>{children}</Collapsible>
    </motion.section>
  );
}
