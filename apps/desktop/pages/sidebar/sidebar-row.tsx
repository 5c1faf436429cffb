/*
 * Holds the shared look of the sidebar's clickable rows and section headings. Both put the
 * caller's classes after their own.
 */
import type { ComponentProps, ReactNode } from 'react';
import { cn } from '../ui/cn';

/**
 * The remaining props, a ref among them, go straight to the button, which lets the focus hook
 * reach the element. The type defaults to "button", so a row inside a form does not submit it.
 */
export function SidebarRow({ className, ...props }: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className={cn(
        'focus-ring relative flex h-8 w-full select-none items-center gap-2 rounded-md px-2.5 text-left text-foreground/85 text-sm ring-inset transition-colors hover:bg-foreground/5 [&>svg]:size-4 [&>svg]:shrink-0 [&>svg]:text-muted-foreground',
        className,
      )}
      {...props}
    />
  );
}

export function SidebarHeading({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <h2
      className={cn(
        'flex h-7 select-none items-center px-2.5 font-medium text-muted-foreground text-xs',
        className,
      )}
    >
      {children}
    </h2>
  );
}
