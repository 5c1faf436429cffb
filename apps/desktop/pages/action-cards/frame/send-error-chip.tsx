/*
 * Shows a failed send as a small red chip, and the whole error in a panel that opens on hover. The
 * chip turns the error into a title and a message once and passes both on, so the chip and its
 * panel can't disagree. Only the copy button in the panel holds any state.
 */
import type { SendError } from '@ostral/action-cards-core/send-error';
import { Check, CircleAlert, Copy } from 'lucide-react';
import { Button } from '../../ui/button';
import { HoverCard, HoverCardPanel, HoverCardTrigger } from '../../ui/hover-card';
import { useCopy } from '../../ui/use-copy';
import { describeSendError, type SendErrorText } from '../describe-send-error';

/**
 * The panel repeats the title on one cut-off line, while the message wraps and scrolls. Copying
 * takes the message alone, without the title.
 */
function SendErrorDetails({ title, message }: SendErrorText) {
  const { copied, copy } = useCopy();
  return (
    <>
      <div className="flex items-center justify-between gap-2">
        <span className="truncate font-medium text-destructive-text">{title}</span>
        <Button variant="ghost" size="xs" aria-label="Copy error message" onClick={() => copy(message)}>
          {copied ? <Check className="size-3" /> : <Copy className="size-3" />}
          {copied ? 'Copied' : 'Copy'}
        </Button>
      </div>
      <p className="wrap-anywhere mt-1 max-h-32 overflow-y-auto text-muted-foreground text-xs">{message}</p>
    </>
  );
}

/**
 * The title never shrinks, so in a narrow row the hint after it is cut first. The 150 ms delays
 * keep a pointer that merely passes over from opening the panel.
 */
export function SendErrorChip({ sendError }: { sendError: SendError }) {
  const text = describeSendError(sendError);
  return (
    <HoverCard openDelay={150} closeDelay={150}>
      <HoverCardTrigger asChild>
        <button
          type="button"
          aria-label={`${text.title} — show full message`}
          className="focus-ring flex h-6.5 min-w-0 items-center gap-1.5 rounded-md bg-destructive/10 px-2 text-destructive-text text-xs"
        >
          <CircleAlert className="size-3.5 shrink-0" />
          <span className="shrink-0 font-medium">{text.title}</span>
          {/* A hint for the eye only: the button's name says the same in other words. */}
          <span data-hint="· More Info" className="truncate after:content-[attr(data-hint)]" />
        </button>
      </HoverCardTrigger>
      <HoverCardPanel side="top" align="start" sideOffset={8}>
        <SendErrorDetails {...text} />
      </HoverCardPanel>
    </HoverCard>
  );
}
