/*
 * Lays out a page as a full-height column that clips its overflow, with centred content that
 * scrolls inside it. The column either takes the free width beside its neighbours or keeps a given
 * one, while the body caps the width of its text and leaves the scrolling to `ScrollPane`.
 */
import type { ComponentProps } from 'react';
import { cn } from './cn';
import { ScrollPane } from './scroll-pane';

interface PageColumnProps extends ComponentProps<'div'> {
  variant?: 'grow' | 'shrink';
  /** The fixed width of a "shrink" column. */
  width?: number | string;
}

/**
 * `width` has an effect only with "shrink". A width inside `style` is spread after it and wins in
 * both variants.
 */
export function PageColumn({ variant = 'grow', width, className, style, ...props }: PageColumnProps) {
  return (
    <div
      className={cn(
        'flex h-full min-w-0 flex-col overflow-hidden',
        variant === 'grow' ? 'flex-1' : 'shrink-0',
        className,
      )}
      style={{ width: variant === 'shrink' ? width : undefined, ...style }}
      {...props}
    />
  );
}

const BODY_WIDTHS = { narrow: 'max-w-3xl', wide: 'max-w-5xl', full: '' };

interface PageBodyProps extends ComponentProps<'div'>, Pick<ComponentProps<typeof ScrollPane>, 'focusable'> {
  width?: keyof typeof BODY_WIDTHS;
}

/** The scrolling, centred content under a `PageHeader`. */
export function PageBody({ width = 'narrow', focusable, className, ...props }: PageBodyProps) {
  return (
    <ScrollPane containedWidth focusable={focusable} className="flex-1">
      <div
        className={cn('mx-auto flex flex-col gap-8 px-6 pt-4 pb-16', BODY_WIDTHS[width], className)}
        {...props}
      />
    </ScrollPane>
  );
}
