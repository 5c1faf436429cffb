/*
 * Draws square buttons that show only an icon, each wrapped in a tooltip that explains it. Both
 * kinds share `LOOK` and the size table, and differ in their corners, hover colours and the way
 * the icon is passed: as children or as `icon`. Remaining props are spread last, so a caller can
 * replace defaults such as `type="button"`, which keeps a press from submitting a surrounding
 * form.
 */
import type { ComponentProps, ReactNode } from 'react';
import { cn } from './cn';
import { WithTooltip } from './tooltip';

/**
 * The second class sizes the SVG inside, but leaves one alone that carries a `size-` class.
 */
const SIZES = {
  sm: "size-6 [&_svg:not([class*='size-'])]:size-3.5",
  md: "size-7 [&_svg:not([class*='size-'])]:size-4",
  lg: "size-8 [&_svg:not([class*='size-'])]:size-4",
};

const LOOK =
  'focus-ring titlebar-no-drag inline-flex shrink-0 items-center justify-center text-muted-foreground transition-colors hover:text-foreground disabled:pointer-events-none disabled:opacity-50';

interface IconButtonProps extends ComponentProps<'button'> {
  /** The accessible name, and the tooltip unless `tooltip` says otherwise. */
  label: string;
  tooltip?: ReactNode;
  /** Display text of a hotkey, shown in the tooltip. */
  shortcut?: string | null;
  size?: keyof typeof SIZES;
}

/**
 * The label stands in only for an undefined `tooltip`; an explicit null is passed on as it is.
 */
export function IconButton({
  label,
  tooltip = label,
  shortcut,
  size = 'md',
  className,
  ...props
}: IconButtonProps) {
  return (
    <WithTooltip content={tooltip} shortcut={shortcut}>
      <button
        type="button"
        aria-label={label}
        className={cn(
          LOOK,
          'rounded-md hover:bg-foreground/6 aria-pressed:bg-foreground/8 aria-pressed:text-foreground [&[aria-haspopup][aria-expanded=true]]:bg-foreground/6',
          SIZES[size],
          className,
        )}
        {...props}
      />
    </WithTooltip>
  );
}

interface TitlebarIconButtonProps extends ComponentProps<'button'> {
  icon: ReactNode;
  tooltip?: string;
}

/**
 * One string serves as both tooltip and accessible name. The `data-state=open` styles keep the
 * button lit while a Radix trigger that passes its state down is open.
 */
export function TitlebarIconButton({ icon, tooltip, className, ...props }: TitlebarIconButtonProps) {
  return (
    <WithTooltip content={tooltip}>
      <button
        type="button"
        aria-label={tooltip}
        className={cn(
          LOOK,
          SIZES.md,
          'rounded-sm hover:bg-foreground/3 data-[state=open]:bg-foreground/3 data-[state=open]:text-foreground',
          className,
        )}
        {...props}
      >
        {icon}
      </button>
    </WithTooltip>
  );
}
