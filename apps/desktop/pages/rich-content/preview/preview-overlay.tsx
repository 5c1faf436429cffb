/*
 * Chooses the frame for an enlarged view: a panel inside its parent, a modal box or the full
 * window. The caller passes the same props whichever it is, and a context set further up picks
 * between the two dialogs. The panel and the box share one header and content, while fullscreen
 * has its own arrangement with the header over the content.
 */
import { Dialog as Primitive } from 'radix-ui';
import { createContext, useContext } from 'react';
import { cn } from '../../ui/cn';
import { Dialog } from '../../ui/dialog';
import { returnFocus } from '../../ui/focus-trail';
import { isInEscapeOwner } from '../../ui/owns-escape';
import { FindBarPlace } from './find-bar-place';
import { FullscreenOverlay, type FullscreenOverlayProps } from './fullscreen-overlay';
import { PreviewContent, selectFromStart } from './preview-content';
import { PreviewHeader } from './preview-header';

export type PreviewPresentation = 'fullscreen' | 'modal';

/**
 * Without a provider, previews take the full window.
 */
export const PreviewPresentationContext = createContext<PreviewPresentation>('fullscreen');

/**
 * The percentage is used as the height itself, so the box doesn't shrink around short content.
 * `usePreviewAreaHeight` repeats it as `85vh`, and the two must change together.
 */
const PREVIEW_MODAL_SETTINGS = {
  modalMaxWidth: 1100,
  modalMaxHeightPercent: 85,
  modalBackdropClass: 'bg-black/25 dark:bg-black/50',
};

interface PreviewOverlayProps extends Omit<FullscreenOverlayProps, 'accessibleTitle' | 'copyContent'> {
  /** Draws inside the parent, whatever `isOpen` says. */
  embedded?: boolean;
}

/** The frame of every enlarged view. `className` is the background of the embedded panel and the modal box. */
export function PreviewOverlay({
  isOpen,
  embedded,
  className = 'bg-background',
  error,
  children,
  ...header
}: PreviewOverlayProps) {
  const presentation = useContext(PreviewPresentationContext);
  // Gives the dialog a name for screen readers. Empty strings are passed over, so the last resort
  // is "Preview".
  const accessibleTitle = header.filePath || header.title || header.typeBadge?.label || 'Preview';

  // `embedded` wins over the context. `className` isn't handed on to the fullscreen frame, which
  // keeps its own background.
  if (!embedded && presentation !== 'modal') {
    return (
      <FullscreenOverlay isOpen={isOpen} error={error} accessibleTitle={accessibleTitle} {...header}>
        {children}
      </FullscreenOverlay>
    );
  }

  const frame = (
    <>
      <PreviewHeader {...header} />
      <PreviewContent error={error}>{children}</PreviewContent>
    </>
  );
  // The panel is no dialog: it takes no focus, doesn't listen for Escape and offers no place for
  // the find bar, as it doesn't cover the page.
  if (embedded)
    return (
      <div className={cn('flex size-full flex-col overflow-hidden rounded-lg border', className)}>
        {frame}
      </div>
    );

  const { modalMaxWidth, modalMaxHeightPercent, modalBackdropClass } = PREVIEW_MODAL_SETTINGS;
  // Clicks outside the box are prevented from closing the dialog, so the button that fills the
  // backdrop does it instead. It is kept out of the tab order. The box is 90% of the window's
  // width up to the limit: 900 pixels in a window of 1000, but 1100 rather than 1260 in one of
  // 1400.
  return (
    <Dialog open={isOpen} onOpenChange={(open) => open || header.onClose()}>
      <Primitive.Portal>
        <Primitive.Overlay
          data-modal-layer
          className={cn(
            'fixed inset-0 z-modal flex animate-fade-in items-center justify-center',
            modalBackdropClass,
          )}
        >
          <button
            type="button"
            aria-label="Close preview"
            tabIndex={-1}
            className="absolute inset-0"
            onClick={header.onClose}
          />
          <Primitive.Content
            aria-describedby={undefined}
            className={cn(
              'relative flex w-[90vw] animate-pop-in flex-col overflow-hidden rounded-2xl shadow-modal outline-none',
              className,
            )}
            style={{ maxWidth: modalMaxWidth, height: `${modalMaxHeightPercent}vh` }}
            onOpenAutoFocus={selectFromStart}
            onCloseAutoFocus={returnFocus}
            onEscapeKeyDown={(event) => isInEscapeOwner(event.target) && event.preventDefault()}
            onInteractOutside={(event) => event.preventDefault()}
          >
            <Primitive.Title className="sr-only">{accessibleTitle}</Primitive.Title>
            {frame}
            <FindBarPlace />
          </Primitive.Content>
        </Primitive.Overlay>
      </Primitive.Portal>
    </Dialog>
  );
}
