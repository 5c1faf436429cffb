/*
 * Supplies the shared layout of the onboarding pages: a full-window frame, a heading and a wide
 * main button. The frame stacks a noise texture, a strip for dragging the window, a scrolling area
 * with the centred column and an optional footer.
 */
import type { ComponentProps, ReactNode } from 'react';
import { Button } from '../ui/button';
import { cn } from '../ui/cn';
import { NoiseTexture } from '../ui/noise';

interface OnboardingFrameProps {
  /** Classes of the centred column. */
  className?: string;
  /**
   * Pinned to the window's bottom outside the scrolling area, so it stays put while the column
   * scrolls.
   */
  footer?: ReactNode;
  children?: ReactNode;
}

/** A page that fills the window, with no sidebar. */
export function OnboardingFrame({ className, footer, children }: OnboardingFrameProps) {
  // Automatic margins centre the column and shrink to zero when it is taller than the window, so
  // its top can still be reached by scrolling.
  return (
    <main className="relative size-full bg-background text-foreground">
      <NoiseTexture className="absolute inset-0" opacity={0.025} blendMode="normal" />
      <div className="titlebar-drag absolute inset-x-0 top-0 z-titlebar h-[50px]" />
      <div className="relative flex size-full overflow-y-auto overflow-x-hidden px-6 py-16">
        <div className={cn('m-auto flex w-full max-w-[448px] flex-col gap-6', className)}>{children}</div>
      </div>
      {footer && (
        <footer className="absolute inset-x-6 bottom-6 text-center text-muted-foreground text-xs">
          {footer}
        </footer>
      )}
    </main>
  );
}

interface OnboardingHeadingProps {
  title: string;
  /** 24 px on the pages that introduce the product, else 20 px. */
  large?: boolean;
  className?: string;
  /** The line under the title. */
  children?: ReactNode;
}

export function OnboardingHeading({ title, large, className, children }: OnboardingHeadingProps) {
  // The wrapper is left out without children, so a lone title gets no empty row or gap.
  return (
    <header className={cn('grid gap-1.5', className)}>
      <h1 className={cn('text-balance font-medium font-serif', large ? 'text-2xl' : 'text-xl')}>{title}</h1>
      {children && <div className="text-muted-foreground text-sm">{children}</div>}
    </header>
  );
}

/** A page's main button. */
export function OnboardingButton(props: ComponentProps<typeof Button>) {
  // The spread comes last, so a caller's props win; a `className` passed in replaces `w-full`
  // instead of joining it.
  return <Button variant="outline" size="lg" className="w-full" {...props} />;
}
