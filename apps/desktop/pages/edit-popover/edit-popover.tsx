import { type ComponentProps, lazy, type ReactNode, Suspense, useRef, useState } from 'react';
import { Button } from '../ui/button';
import { cn } from '../ui/cn';
import { Popover, PopoverTrigger } from '../ui/popover';
import type { EditPopoverBodyProps } from './edit-popover-body';

const EditPopoverBody = lazy(async () => ({
  default: (await import('./edit-popover-body')).EditPopoverBody,
}));

interface EditPopoverProps extends Omit<EditPopoverBodyProps, 'draft' | 'setDraft' | 'isWorking'> {
  trigger: ReactNode;
  /** The text that the request field starts with. */
  defaultValue?: string;
  triggerClassName?: string;
  /** With `onOpenChange`, lets the caller control the popover. */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  modal?: boolean;
}

/** A small floating chat in which the user says what to change, and an agent changes it. Each opening starts afresh. */
export function EditPopover({
  trigger,
  triggerClassName,
  open,
  onOpenChange,
  modal,
  defaultValue = '',
  onApplyAssistantResult,
  ...body
}: EditPopoverProps) {
  const [ownOpen, setOwnOpen] = useState(false);
  const isOpen = open ?? ownOpen;
  const isWorking = useRef(false);
  // A press beside the panel closes it. What was typed, or was refused since, is there when it opens again.
  const [draft, setDraft] = useState(defaultValue);

  function setOpen(next: boolean): void {
    setOwnOpen(next);
    onOpenChange?.(next);
  }

  function apply(text: string): void {
    onApplyAssistantResult?.(text);
    setOpen(false);
  }

  return (
    <Popover open={isOpen} onOpenChange={setOpen} modal={modal}>
      <PopoverTrigger
        asChild
        className={triggerClassName}
        // Its panel says how to stop the agent. Closed by a second press, the work would go on unseen.
        onClick={(event) => isWorking.current && event.preventDefault()}
      >
        {trigger}
      </PopoverTrigger>
      <Suspense>
        {isOpen && (
          <EditPopoverBody
            key={body.model}
            {...body}
            isWorking={isWorking}
            draft={draft}
            setDraft={setDraft}
            onApplyAssistantResult={onApplyAssistantResult && apply}
          />
        )}
      </Suspense>
    </Popover>
  );
}

export function EditPopoverTrigger({ className, ...props }: ComponentProps<typeof Button>) {
  return (
    <Button
      variant="ghost"
      size="sm"
      className={cn('text-muted-foreground hover:text-foreground', className)}
      {...props}
    >
      Edit
    </Button>
  );
}
