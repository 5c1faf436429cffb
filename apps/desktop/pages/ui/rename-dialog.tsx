/*
 * Shows a dialog with one text field for changing a name. It keeps no text of its own: the caller
 * holds the value and the open state, and receives edits, submission and closing through
 * callbacks. Submitting does not close the dialog, so the caller does that when the work has
 * succeeded.
 */
import { useEffect, useRef } from 'react';
import { Button } from './button';
import { Dialog, DialogFooter, DialogHeader, DialogPanel, DialogTitle } from './dialog';
import { TextInput } from './text-input';

interface RenameDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: string;
  value: string;
  onValueChange: (text: string) => void;
  onSubmit: () => void;
  placeholder?: string;
  submitting?: boolean;
  maxLength?: number;
}

export function RenameDialog({
  open,
  onOpenChange,
  title,
  value,
  onValueChange,
  onSubmit,
  placeholder = 'Enter a name...',
  submitting = false,
  maxLength,
}: RenameDialogProps) {
  const inputRef = useRef<HTMLInputElement>(null);
  // Trimming is only for this test. `onSubmit` passes no text, and the value that the caller holds
  // may still have spaces around it.
  const canSubmit = !submitting && value.trim() !== '';

  useEffect(() => {
    if (!open) return;
    // The menu that opened the dialog hands focus back to its trigger first.
    const timer = setTimeout(() => inputRef.current?.focus());
    // Closing the dialog before the timer fires cancels the pending focus.
    return () => clearTimeout(timer);
  }, [open]);

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogPanel className="max-w-100" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
        </DialogHeader>
        <TextInput
          ref={inputRef}
          aria-label={title}
          value={value}
          placeholder={placeholder}
          maxLength={maxLength}
          // Read-only rather than disabled, so that it still has the focus after a failure.
          readOnly={submitting}
          onChange={(event) => onValueChange(event.target.value)}
          onKeyDown={(event) => {
            // Enter also confirms a word in an input method, and that must not submit a
            // half-written name. `canSubmit` is tested here because a disabled Save button does
            // not stop this handler.
            if (event.key === 'Enter' && !event.nativeEvent.isComposing && canSubmit) onSubmit();
          }}
        />
        <DialogFooter>
          <Button variant="outline" disabled={submitting} onClick={() => onOpenChange(false)}>
            Cancel
          </Button>
          <Button disabled={!canSubmit} onClick={() => onSubmit()}>
            Save
          </Button>
        </DialogFooter>
      </DialogPanel>
    </Dialog>
  );
}
