/*
 * Asks the user to confirm or cancel an action, with room for a second way to confirm and for
 * extra content above the buttons. Cancel closes through `onOpenChange(false)`, while the
 * confirming buttons only call their callbacks.
 */
import type { ReactNode } from 'react';
import { Button } from './button';
import { Dialog, DialogDescription, DialogFooter, DialogHeader, DialogPanel, DialogTitle } from './dialog';
import { Spinner } from './spinner';

interface ConfirmDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: ReactNode;
  description: ReactNode;
  /** The owner closes the dialog, so that it can stay open when the action fails. */
  onConfirm: () => void;
  confirmLabel?: string;
  /** Another way to say yes. */
  alternative?: { label: string; onConfirm: () => void };
  destructive?: boolean;
  /** While true the dialog shows a spinner and cannot be dismissed. */
  pending?: boolean;
  /**
   * Blocks both confirming buttons but leaves Cancel usable, for instance while a required field
   * in `children` is empty. `pending` blocks all three.
   */
  confirmDisabled?: boolean;
  children?: ReactNode;
}

export function ConfirmDialog({
  open,
  onOpenChange,
  title,
  description,
  onConfirm,
  confirmLabel = 'Confirm',
  alternative,
  destructive,
  pending,
  confirmDisabled,
  children,
}: ConfirmDialogProps) {
  // With `pending` the close request has no receiver. `Dialog` then changes only its own state,
  // which it ignores because `open` is given here, so Escape or a press outside leaves the dialog
  // open.
  return (
    <Dialog open={open} onOpenChange={pending ? undefined : onOpenChange}>
      <DialogPanel role="alertdialog" showCloseButton={false} className="max-w-105">
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription>{description}</DialogDescription>
        </DialogHeader>
        {children}
        <DialogFooter>
          <Button variant="outline" disabled={pending} onClick={() => onOpenChange(false)}>
            Cancel
          </Button>
          {alternative && (
            <Button
              variant="outline"
              disabled={pending || confirmDisabled}
              onClick={() => alternative.onConfirm()}
            >
              {alternative.label}
            </Button>
          )}
          <Button
            variant={destructive ? 'destructive' : 'default'}
            disabled={pending || confirmDisabled}
            onClick={() => onConfirm()}
          >
            {pending && <Spinner />}
            {confirmLabel}
          </Button>
        </DialogFooter>
      </DialogPanel>
    </Dialog>
  );
}
