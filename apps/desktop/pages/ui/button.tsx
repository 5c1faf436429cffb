/*
 * Gives buttons their look through a table of variants and sizes, exported so that other elements
 * can wear it too. `Button` renders either a real button or, with `asChild`, its child.
 */
import { cva, type VariantProps } from 'class-variance-authority';
import { Slot } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './cn';

/**
 * The icon rules skip an svg whose class contains `size-`, so an icon can set its own size; others
 * get `size-4`, or `size-3.5` in an `xs` button.
 */
export const buttonVariants = cva(
  "focus-ring inline-flex shrink-0 select-none items-center justify-center gap-2 whitespace-nowrap rounded-lg font-medium text-sm transition-[color,background-color,box-shadow] disabled:pointer-events-none disabled:opacity-50 [&_svg:not([class*='size-'])]:size-4 [&_svg]:shrink-0",
  {
    variants: {
      variant: {
        default:
          'bg-foreground text-background shadow-sm ring-offset-background hover:bg-foreground/88 focus-visible:ring-offset-2',
        destructive:
          'bg-destructive text-white shadow-xs ring-offset-background hover:bg-destructive/90 focus-visible:ring-offset-2 dark:bg-destructive/75 dark:hover:bg-destructive/85',
        outline:
          'border border-foreground/13 bg-card shadow-xs hover:bg-foreground-5 active:shadow-none data-[state=open]:bg-foreground-5',
        secondary: 'bg-foreground/6 hover:bg-foreground/10 data-[state=open]:bg-foreground/10',
        ghost: 'hover:bg-foreground/5 data-[state=open]:bg-foreground/5',
        link: 'text-foreground underline-offset-4 hover:underline',
      },
      size: {
        default: 'h-9 px-3.5',
        xs: "h-6.5 gap-1.5 rounded-md px-2 text-xs [&_svg:not([class*='size-'])]:size-3.5",
        sm: 'h-8 gap-1.5 px-3 text-xs',
        lg: 'h-10 px-6',
        icon: 'size-9',
      },
    },
    defaultVariants: { variant: 'default', size: 'default' },
  },
);

interface ButtonProps extends ComponentProps<'button'>, VariantProps<typeof buttonVariants> {
  /** Hands the button's props and look to its single child. */
  asChild?: boolean;
}

/**
 * `className` is taken out of the props, as the spread below would otherwise replace the computed
 * classes with it.
 */
export function Button({ className, variant, size, asChild, ...props }: ButtonProps) {
  const classes = cn(buttonVariants({ variant, size }), className);
  // No `type` is passed here, since the child may be a link or another element.
  if (asChild) return <Slot.Root data-slot="button" className={classes} {...props} />;
  // A button in a form submits it by default, which `type="button"` prevents. The props come after
  // it, so a caller can still ask for `submit`.
  return <button type="button" data-slot="button" className={classes} {...props} />;
}
