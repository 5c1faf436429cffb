import type { ReactNode } from 'react';
import { cn } from '../ui/cn';
import type { ComposerAttachments } from './attachments/use-composer-attachments';

interface ComposerFrameProps extends Pick<ComposerAttachments, 'isDraggingOver' | 'dragHandlers'> {
  unstyled?: boolean;
  /** Files alone are something to send, too. */
  hasFiles: boolean;
  isDictating: boolean;
  onSubmit: () => void;
  children: ReactNode;
}

/** The form around the composer, and its drop target. */
export function ComposerFrame({
  unstyled,
  hasFiles,
  isDictating,
  isDraggingOver,
  dragHandlers,
  onSubmit,
  children,
}: ComposerFrameProps) {
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        // React also bubbles the submit of a composer in a popover up to here.
        event.stopPropagation();
        onSubmit();
      }}
    >
      <fieldset
        aria-label="Message composer"
        data-has-files={hasFiles || undefined}
        data-is-dictating={isDictating || undefined}
        className={cn(
          'relative min-w-0',
          unstyled ? 'rounded-[10px]' : 'input-container rounded-2xl',
          isDraggingOver && 'inset-ring-2 inset-ring-foreground bg-foreground/4',
        )}
        {...dragHandlers}
      >
        {children}
      </fieldset>
    </form>
  );
}
