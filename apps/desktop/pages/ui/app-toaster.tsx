import { DismissableLayer } from 'radix-ui/internal';
import { type MouseEvent, useEffect } from 'react';
import { Toaster } from 'sonner';

const NO_ICONS = { success: null, info: null, warning: null, error: null, loading: null };

/**
 * When the focus leaves the toasts, they give it back to where it was. That would undo a press on another field, and what is
 * typed next would go into the one before. So they give it back first.
 */
function leaveToasts({ target }: PointerEvent): void {
  const toasts = document.querySelector('[data-sonner-toaster]');
  if (target instanceof Node && !toasts?.contains(target))
    toasts?.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
}

/** Whoever closes a toast while they write goes on writing, also in a dialog, which would select all of the field's text. */
function keepCaret(event: MouseEvent): void {
  if (event.target instanceof Element && event.target.closest('button')) event.preventDefault();
}

export function AppToaster({ theme }: { theme: 'light' | 'dark' }) {
  useEffect(() => {
    window.addEventListener('pointerdown', leaveToasts, true);
    return () => window.removeEventListener('pointerdown', leaveToasts, true);
  }, []);
  return (
    // A press on a toast is none beside the open dialog: that would close the very form whose failure it reports.
    <DismissableLayer.Branch onMouseDown={keepCaret}>
      <Toaster
        theme={theme}
        position="top-right"
        // Clear of the page header, whose buttons a toast often answers.
        offset={{ top: 84, right: 16 }}
        closeButton
        swipeDirections={['right']}
        icons={NO_ICONS}
        // An open dialog turns pointer events off on the body.
        className="titlebar-no-drag pointer-events-auto font-sans!"
        style={{
          '--normal-bg': 'var(--popover-solid)',
          '--normal-text': 'var(--foreground)',
          '--normal-border': 'var(--border)',
          '--border-radius': '10px',
        }}
        toastOptions={{
          classNames: {
            toast:
              'titlebar-no-drag data-[styled=true]:border-0! data-[styled=true]:px-3.5! data-[styled=true]:py-3! data-[styled=true]:shadow-floating! has-[[data-cancel]]:flex-wrap!',
            // Two buttons stand below the text, which they would leave no room.
            content: '[:has(>[data-cancel])>&]:basis-full!',
            icon: 'hidden!',
            // What a toast quotes may be as long as a whole reply, and would hide the composer.
            description: 'max-h-40 overflow-y-auto text-muted-foreground!',
            actionButton: 'rounded-md! [[data-cancel]+&]:ml-0!',
            closeButton: 'border-border! bg-popover-solid! text-muted-foreground!',
          },
        }}
      />
    </DismissableLayer.Branch>
  );
}
