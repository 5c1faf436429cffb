/*
 * Draws the card that asks the user to do something in the browser, with an optional screenshot
 * above the reason and the buttons. It keeps no state: each button calls a handler from the props,
 * and the caller decides what happens next.
 */
import type { BrowserWaitScreenshot } from '@ostral/core/sessions/pending-user-action-request';
import { ExternalLink, Globe } from 'lucide-react';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';

/**
 * Sets only how tall the picture may grow: "compact" has a fixed limit, while "full" follows the
 * height of the window.
 */
type ScreenshotSize = 'full' | 'compact';

function BrowserScreenshotFrame({
  screenshot,
  size,
}: {
  screenshot: BrowserWaitScreenshot;
  size: ScreenshotSize;
}) {
  // The width and height go on the image as attributes, from which the browser knows its
  // proportions before it has loaded. The styles then fit it to the card, and object-contain keeps
  // the whole page visible when the height limit applies. An empty alt text gets the general
  // description too.
  const { src, alt, label, width, height } = screenshot;
  return (
    <div className="overflow-hidden rounded-md border">
      <div className="flex h-8 items-center justify-between gap-3 border-b px-3 text-muted-foreground text-xs">
        <span className="font-medium">Browser view</span>
        {label && <span className="max-w-3/5 truncate">{label}</span>}
      </div>
      <img
        src={src}
        alt={alt || 'Browser page where the user action is needed'}
        width={width}
        height={height}
        className={cn(
          'h-auto w-full bg-foreground/3 object-contain',
          size === 'compact' ? 'max-h-80' : 'max-h-[55vh]',
        )}
      />
    </div>
  );
}

interface BrowserWaitCardProps {
  reason: string;
  screenshot?: BrowserWaitScreenshot;
  screenshotSize?: ScreenshotSize;
  onContinue: () => void;
  /**
   * Without this handler, the "View tab" button is left out.
   */
  onOpenChrome?: () => void;
  /** "Stop" where the agent stands still until the step is done. */
  refusal: 'Stop' | 'Dismiss';
  onRefuse: () => void;
  /**
   * Drops the background, the rounding and the shadow, for a caller that has a frame of its own.
   * The padding stays.
   */
  unstyled?: boolean;
}

export function BrowserWaitCard({
  reason,
  screenshot,
  screenshotSize = 'full',
  onContinue,
  onOpenChrome,
  refusal,
  onRefuse,
  unstyled,
}: BrowserWaitCardProps) {
  // A fieldset groups the controls under one accessible name. Its min-w-0 matters, since browsers
  // otherwise keep a fieldset from shrinking below the width of its content.
  return (
    <fieldset
      aria-label="Browser action"
      className={cn('min-w-0 space-y-3 p-3', !unstyled && 'rounded-lg bg-background shadow-minimal')}
    >
      {screenshot && <BrowserScreenshotFrame screenshot={screenshot} size={screenshotSize} />}
      <div className="flex flex-wrap items-center gap-2">
        <span className="mr-1 flex size-10 shrink-0 items-center justify-center rounded-lg bg-foreground/5">
          <Globe className="size-4.5 text-muted-foreground" />
        </span>
        <div className="min-w-0 grow basis-48 text-sm">
          <p className="truncate font-medium">Action needed</p>
          <p
            dir="auto"
            className="wrap-anywhere max-h-[min(40vh,var(--composer-scroll-room,100vh))] max-w-[40ch] overflow-y-auto text-muted-foreground"
          >
            {reason}
          </p>
        </div>
        <div className="ml-auto flex flex-wrap justify-end gap-2">
          <Button variant="ghost" size="sm" onClick={onRefuse}>
            {refusal}
          </Button>
          {onOpenChrome && (
            <Button variant="secondary" size="sm" onClick={() => onOpenChrome()}>
              <ExternalLink className="size-3.5" />
              View tab
            </Button>
          )}
          <Button size="sm" aria-label="Done in Chrome" className="min-w-18" onClick={onContinue}>
            Done
          </Button>
        </div>
      </div>
    </fieldset>
  );
}
