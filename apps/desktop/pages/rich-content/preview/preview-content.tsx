import type { ReactNode } from 'react';
import { cn } from '../../ui/cn';

export interface PreviewError {
  /** A short heading, such as "Load Failed". */
  label: string;
  message: string;
}

export function PreviewErrorBanner({ label, message }: PreviewError) {
  return (
    <div
      role="alert"
      className="mx-auto w-full max-w-[850px] rounded-lg bg-destructive-5 px-4 py-3 text-destructive-text shadow-tinted [--shadow-color:var(--destructive)]"
    >
      <div className="font-semibold text-xs">{label}</div>
      <p className="wrap-anywhere mt-1 whitespace-pre-wrap font-mono text-xs">{message}</p>
    </div>
  );
}

/**
 * For an overlay's `onOpenAutoFocus`. What was marked in the page that it covers can't be seen, but would be copied, and Shift
 * with a click would select from there. Returns the scrolling area.
 */
export function selectFromStart({ target }: Event): HTMLElement | null {
  const scroller =
    target instanceof HTMLElement ? target.querySelector<HTMLElement>('[data-preview-scroller]') : null;
  getSelection()?.collapse(scroller);
  return scroller;
}

interface PreviewContentProps {
  error?: PreviewError | null;
  /** Leaves room for a header that lies over the top of the area. */
  underHeader?: boolean;
  children?: ReactNode;
}

/** The scrolling area of a preview. Its edges fade out, and short content is centred. */
export function PreviewContent({ error, underHeader, children }: PreviewContentProps) {
  return (
    <div className="fade-edges-y relative min-h-0 flex-1">
      <div
        data-preview-scroller
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the preview is scrolled from the keyboard
        tabIndex={0}
        className={cn(
          'h-full overflow-auto pb-6 outline-none',
          underHeader ? 'scroll-pt-18 pt-18' : 'scroll-pt-6 pt-6',
        )}
      >
        <div className="flex min-h-full flex-col justify-center">
          {error && (
            <div className="mb-4 px-6">
              <PreviewErrorBanner {...error} />
            </div>
          )}
          {children}
        </div>
      </div>
    </div>
  );
}
