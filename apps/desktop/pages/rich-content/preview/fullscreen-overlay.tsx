/*
 * Covers the whole window with a preview in a modal dialog. The content scrolls under a header
 * that is laid over its top, and a place for the find bar is offered inside the dialog. While it
 * is open the window's own buttons are hidden. Escape closes it, unless the key was pressed within
 * something that claims Escape for itself.
 */
import { Dialog as Primitive } from 'radix-ui';
import { type ReactNode, useEffect } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { cn } from '../../ui/cn';
import { Dialog } from '../../ui/dialog';
import { returnFocus } from '../../ui/focus-trail';
import { isInEscapeOwner } from '../../ui/owns-escape';
import { FindBarPlace } from './find-bar-place';
import { PreviewContent, type PreviewError, selectFromStart } from './preview-content';
import { PreviewHeader, type PreviewHeaderProps } from './preview-header';

export interface FullscreenOverlayProps extends PreviewHeaderProps {
  isOpen: boolean;
  children?: ReactNode;
  className?: string;
  accessibleTitle?: string;
  error?: PreviewError | null;
}

export function FullscreenOverlay({
  isOpen,
  children,
  className,
  accessibleTitle = 'Overlay',
  error,
  ...header
}: FullscreenOverlayProps) {
  const { onSetTrafficLightsVisible } = usePlatformActionsContext();
  const { typeBadge, filePath, title, subtitle, headerActions, copyContent, onClose } = header;
  // `onClose` alone makes no header, and an empty string counts as nothing. The same value decides
  // whether the content leaves room at its top, so the two can't disagree.
  const hasHeader = [typeBadge, filePath, title, subtitle, headerActions, copyContent].some(Boolean);

  // The cleanup runs on closing and also on unmounting while open, so the window buttons come back
  // in both cases.
  useEffect(() => {
    if (!isOpen) return;
    onSetTrafficLightsVisible?.(false);
    return () => onSetTrafficLightsVisible?.(true);
  }, [isOpen, onSetTrafficLightsVisible]);

  // Only requests to close are passed on. The dialog stays until the parent sets `isOpen` to
  // false.
  return (
    <Dialog open={isOpen} onOpenChange={(open) => open || onClose()}>
      <Primitive.Portal>
        <Primitive.Content
          data-modal-layer
          aria-describedby={undefined}
          className={cn(
            'fullscreen-overlay-background fixed inset-0 z-fullscreen flex animate-fade-in flex-col overflow-hidden outline-none',
            className,
          )}
          onOpenAutoFocus={(event) => {
            // No control takes the focus, but keys must scroll the content and stop reaching the page underneath.
            event.preventDefault();
            // The selection is collapsed to the start of the scrolling area, which then takes the
            // focus. This replaces the dialog's own choice, prevented above.
            selectFromStart(event)?.focus();
          }}
          onCloseAutoFocus={returnFocus}
          onEscapeKeyDown={(event) => isInEscapeOwner(event.target) && event.preventDefault()}
          // The only thing outside a full-window overlay is a toast.
          onInteractOutside={(event) => event.preventDefault()}
        >
          <Primitive.Title className="sr-only">{accessibleTitle}</Primitive.Title>
          <PreviewContent error={error} underHeader={hasHeader}>
            {children}
          </PreviewContent>
          {hasHeader && (
            <div className="absolute inset-x-0 top-0">
              <PreviewHeader {...header} />
            </div>
          )}
          <FindBarPlace />
        </Primitive.Content>
      </Primitive.Portal>
    </Dialog>
  );
}
