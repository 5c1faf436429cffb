import { X } from 'lucide-react';
import { Dialog as Primitive } from 'radix-ui';
import { type ComponentProps, useRef, useState } from 'react';
import { cn } from './cn';
import { returnFocus } from './focus-trail';
import { useRegisterModal } from './modal-registry';
import { isStrayPress, TEXT } from './stray-press';
import { writeWherePressed } from './write-where-pressed';

interface DialogProps extends ComponentProps<typeof Primitive.Root> {
  /** Of several open dialogs, a request to close the window closes the one with the highest priority. */
  priority?: number;
}

export function Dialog({ open, defaultOpen = false, onOpenChange, priority, ...props }: DialogProps) {
  const [ownOpen, setOwnOpen] = useState(defaultOpen);
  const isOpen = open ?? ownOpen;

  function setOpen(next: boolean) {
    setOwnOpen(next);
    onOpenChange?.(next);
  }

  useRegisterModal(isOpen, () => setOpen(false), priority);
  return <Primitive.Root open={isOpen} onOpenChange={setOpen} {...props} />;
}

interface DialogPanelProps extends ComponentProps<typeof Primitive.Content> {
  showCloseButton?: boolean;
}

/** A dialog can open by itself. The blank or Enter of whoever is writing then presses none of its buttons. */
function keepKeysOff(event: Event): void {
  const panel = event.target;
  if (!(panel instanceof HTMLElement) || panel.querySelector(TEXT) || !document.activeElement?.matches(TEXT))
    return;
  event.preventDefault();
  panel.focus();
}

/** A press beside it and Escape close it, unless a longer text that was typed there would be lost. */
export function DialogPanel({ className, children, showCloseButton = true, ...props }: DialogPanelProps) {
  const typedIn = useRef<HTMLTextAreaElement>(null);
  // A text field from an earlier opening is no longer in the page.
  const holdsText = () => Boolean(typedIn.current?.isConnected && typedIn.current.value.trim());

  return (
    <Primitive.Portal>
      <Primitive.Overlay
        data-slot="dialog-portal"
        data-modal-layer
        className="fixed inset-0 z-modal flex animate-fade-in items-center justify-center bg-black/25 p-4 data-[state=closed]:animate-fade-out dark:bg-black/50"
        // A press beside a dialog that stays open leaves the focus in its field.
        onMouseDown={(event) => event.target === event.currentTarget && event.preventDefault()}
      >
        <Primitive.Content
          data-slot="dialog-content"
          className={cn(
            'pop relative flex max-h-full w-full max-w-lg flex-col gap-4 overflow-y-auto rounded-[14px] bg-popover-solid p-5 shadow-modal outline-none',
            className,
          )}
          onOpenAutoFocus={keepKeysOff}
          {...writeWherePressed(returnFocus)}
          onInput={({ target }) => {
            if (target instanceof HTMLTextAreaElement) typedIn.current = target;
          }}
          onEscapeKeyDown={(event) => holdsText() && event.preventDefault()}
          onInteractOutside={(event) => (holdsText() || isStrayPress()) && event.preventDefault()}
          {...props}
        >
          {children}
          {showCloseButton && (
            <Primitive.Close
              data-slot="dialog-close"
              className="focus-ring absolute top-3.5 right-3.5 flex size-7 items-center justify-center rounded-md text-muted-foreground transition-colors hover:bg-foreground/6 hover:text-foreground"
            >
              <X className="size-4" />
              <span className="sr-only">Close</span>
            </Primitive.Close>
          )}
        </Primitive.Content>
      </Primitive.Overlay>
    </Primitive.Portal>
  );
}

export function DialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="dialog-header"
      className={cn('flex flex-col gap-1 text-center sm:pr-6 sm:text-left', className)}
      {...props}
    />
  );
}

export function DialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="dialog-footer"
      className={cn('flex flex-col-reverse gap-2 pt-1 sm:flex-row sm:justify-end', className)}
      {...props}
    />
  );
}

export function DialogTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return <Primitive.Title className={cn('font-semibold text-[15px] tracking-tight', className)} {...props} />;
}

export function DialogDescription({ className, ...props }: ComponentProps<typeof Primitive.Description>) {
  return <Primitive.Description className={cn('text-muted-foreground text-sm', className)} {...props} />;
}
