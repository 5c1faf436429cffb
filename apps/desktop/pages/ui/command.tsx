/*
 * Dresses the parts of a `cmdk` command menu in the app's styles and offers the whole menu inside
 * a dialog. Filtering, selection and keyboard movement stay with `cmdk`; the wrappers add classes
 * and pass the other props through. Each takes `className` out and merges it last with `cn`, so
 * that a caller adjusts the default look instead of replacing it. The palette resizes the field,
 * rows and list from outside, through selectors on the attributes that `cmdk` puts on its
 * elements.
 */
import { Command as Primitive } from 'cmdk';
import { Search } from 'lucide-react';
import type { ComponentProps } from 'react';
import { cn } from './cn';
import { Dialog, DialogPanel, DialogTitle } from './dialog';
import { MENU_SEPARATOR } from './menu-style';

export function Command({ className, ...props }: ComponentProps<typeof Primitive>) {
  return (
    <Primitive
      data-slot="command"
      className={cn('flex min-h-0 flex-col outline-none', className)}
      {...props}
    />
  );
}

interface CommandPaletteDialogProps extends ComponentProps<typeof Primitive> {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** The accessible name of the dialog and of its search field. */
  title: string;
}

/** A command menu near the top of the window, so that its field stays put while the list grows and shrinks. */
export function CommandPaletteDialog({
  open,
  onOpenChange,
  title,
  className,
  ...props
}: CommandPaletteDialogProps) {
  // `title` is used twice: hidden from view as the dialog's title, and as the menu's `label`. The
  // explicit `undefined` for `aria-describedby` tells Radix that the description is left out on
  // purpose. The panel's classes override those of `DialogPanel`: `p-0` replaces `p-5`, and
  // `overflow-hidden` replaces `overflow-y-auto`, which leaves the scrolling to the list.
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogPanel
        showCloseButton={false}
        aria-describedby={undefined}
        className="mt-[14vh] max-h-[72vh] max-w-xl gap-0 self-start overflow-hidden p-0"
      >
        <DialogTitle className="sr-only">{title}</DialogTitle>
        <Command
          label={title}
          className={cn(
            '[&_[cmdk-input]]:h-12 [&_[cmdk-input]]:text-base [&_[cmdk-item]]:min-h-8.5 [&_[cmdk-list]]:max-h-100',
            className,
          )}
          {...props}
        />
      </DialogPanel>
    </Dialog>
  );
}

/**
 * The field is `h-9` by itself and `h-12` in the palette, whose descendant selector is more
 * specific than the class set here.
 */
export function CommandInput({ className, ...props }: ComponentProps<typeof Primitive.Input>) {
  return (
    <div className="flex shrink-0 items-center gap-2 border-b px-3">
      <Search className="size-3.5 shrink-0 text-muted-foreground" />
      <Primitive.Input
        className={cn(
          'h-9 min-w-0 flex-1 bg-transparent text-sm outline-none placeholder:text-muted-foreground/85',
          className,
        )}
        {...props}
      />
    </div>
  );
}

/**
 * Scrolls by itself beyond `max-h-64`, or `max-h-100` in the palette. `scroll-py-1` matches the
 * padding, so a row scrolled into view does not stick to the edge.
 */
export function CommandList({ className, ...props }: ComponentProps<typeof Primitive.List>) {
  return (
    <Primitive.List
      className={cn('max-h-64 scroll-py-1 overflow-y-auto overflow-x-hidden p-1 outline-none', className)}
      {...props}
    />
  );
}

/**
 * `cmdk` renders this only when the search leaves no items.
 */
export function CommandEmpty({ className, ...props }: ComponentProps<typeof Primitive.Empty>) {
  return (
    <Primitive.Empty className={cn('py-6 text-center text-muted-foreground text-sm', className)} {...props} />
  );
}

/**
 * `cmdk` creates the heading element itself, so it can be styled only from its parent, by
 * attribute.
 */
export function CommandGroup({ className, ...props }: ComponentProps<typeof Primitive.Group>) {
  return (
    <Primitive.Group
      className={cn(
        '*:[[cmdk-group-heading]]:px-2 *:[[cmdk-group-heading]]:pt-2 *:[[cmdk-group-heading]]:pb-1 *:[[cmdk-group-heading]]:font-medium *:[[cmdk-group-heading]]:text-2xs *:[[cmdk-group-heading]]:text-muted-foreground',
        className,
      )}
      {...props}
    />
  );
}

/**
 * The highlight follows `data-selected` and not hover, so that pointer and arrow keys share one
 * highlighted row. Icons get a default size and colour unless their class already names one.
 */
export function CommandItem({ className, ...props }: ComponentProps<typeof Primitive.Item>) {
  return (
    <Primitive.Item
      className={cn(
        "flex cursor-default select-none items-center gap-2 rounded-md px-2 py-1 text-sm data-[disabled=true]:pointer-events-none data-[selected=true]:bg-foreground/6 data-[disabled=true]:opacity-50 [&>svg:not([class*='text-'])]:text-muted-foreground [&_svg:not([class*='size-'])]:size-3.5 [&_svg]:shrink-0",
        className,
      )}
      {...props}
    />
  );
}

export function CommandSeparator({ className, ...props }: ComponentProps<typeof Primitive.Separator>) {
  return <Primitive.Separator className={cn(MENU_SEPARATOR, className)} {...props} />;
}
