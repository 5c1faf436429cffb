/*
 * Radix tabs with the app's look; selection, keyboard control and the link between tab and panel
 * come from the primitive.
 */
import { Tabs as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './cn';

/**
 * Holds the selected value, so the list, tabs and panels must be rendered inside it.
 */
export const Tabs = Primitive.Root;

export function TabList({ className, ...props }: ComponentProps<typeof Primitive.List>) {
  return (
    <Primitive.List
      data-slot="tab-list"
      className={cn('flex items-center gap-5 border-b', className)}
      {...props}
    />
  );
}

/**
 * The negative margin lays the tab's bottom border over the list's line. That border is there but
 * transparent while inactive, so selecting a tab does not shift its text.
 */
export function Tab({ className, ...props }: ComponentProps<typeof Primitive.Trigger>) {
  return (
    <Primitive.Trigger
      data-slot="tab"
      className={cn(
        'focus-ring -mb-px inline-flex h-9 select-none items-center gap-1.5 border-transparent border-b-[1.5px] font-medium text-muted-foreground text-sm transition-colors hover:text-foreground disabled:pointer-events-none disabled:opacity-50 data-[state=active]:border-foreground data-[state=active]:text-foreground [&_svg]:size-3.5',
        className,
      )}
      {...props}
    />
  );
}

export function TabPanel({ className, ...props }: ComponentProps<typeof Primitive.Content>) {
  return <Primitive.Content data-slot="tab-panel" className={cn('outline-none', className)} {...props} />;
}
