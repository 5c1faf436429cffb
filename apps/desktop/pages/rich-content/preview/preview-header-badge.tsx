/*
 * Draws the pill-shaped labels of a preview header, as plain text or as a button, with the same
 * look and content in both forms.
 */
import type { ComponentProps, ComponentType } from 'react';
import { cn } from '../../ui/cn';

export type HeaderBadgeVariant =
  | 'edit'
  | 'write'
  | 'read'
  | 'bash'
  | 'grep'
  | 'glob'
  | 'blue'
  | 'amber'
  | 'orange'
  | 'green'
  | 'purple'
  | 'gray'
  | 'default';

export interface PreviewTypeBadge {
  icon?: ComponentType<{ className?: string }>;
  label: string;
  /** Names the kind of content. All variants are drawn alike. */
  variant?: HeaderBadgeVariant;
}

/**
 * `shrinkable` matters only to the static form, since the button can always shrink.
 */
interface PreviewHeaderBadgeProps extends PreviewTypeBadge, ComponentProps<'button'> {
  shrinkable?: boolean;
}

const PILL =
  'flex h-6.5 items-center gap-1.5 rounded-md bg-card px-2.5 font-medium font-sans text-foreground/70 text-sm shadow-minimal';

/** A button when it is given `onClick` or opens a menu, else static. */
export function PreviewHeaderBadge({
  icon: Icon,
  label,
  variant = 'default',
  title = label,
  className,
  shrinkable,
  ...button
}: PreviewHeaderBadgeProps) {
  // A label that is too long is cut off, and the `title`, which defaults to the label, still shows
  // it in full.
  const content = (
    <>
      {Icon && <Icon className="size-3.5 shrink-0" />}
      <span className="truncate">{label}</span>
    </>
  );
  // A menu trigger passes `aria-haspopup` down, so the badge needs no `onClick` of its own to
  // become a button.
  if (!button.onClick && !button['aria-haspopup']) {
    return (
      <div
        title={title}
        data-variant={variant}
        className={cn(PILL, shrinkable ? 'min-w-0' : 'shrink-0', className)}
      >
        {content}
      </div>
    );
  }
  // The remaining props come last and can override those above, except `className`, which is
  // merged. Menu triggers rely on these props arriving here.
  return (
    <button
      type="button"
      title={title}
      data-variant={variant}
      className={cn(PILL, 'focus-ring min-w-0 hover:underline', className)}
      {...button}
    >
      {content}
    </button>
  );
}
