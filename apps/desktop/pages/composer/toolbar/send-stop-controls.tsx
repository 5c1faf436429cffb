/*
 * Shows either the send button or the two controls of a running turn, in the same round shape.
 * Whether a turn is running decides which; sending goes through the surrounding form, the other
 * two through callbacks.
 */
import { ArrowUp, SendToBack, Square } from 'lucide-react';
import { Button } from '../../ui/button';

const ROUND = 'size-7 shrink-0 rounded-full';

interface SendStopControlsProps {
  isProcessing: boolean;
  hasContent: boolean;
  disabled: boolean;
  onStop?: (silent: boolean) => void;
  onBackground?: () => void;
}

export function SendStopControls({
  isProcessing,
  hasContent,
  disabled,
  onStop,
  onBackground,
}: SendStopControlsProps) {
  // Being a submit button it has no click handler, so it needs a form around it. It is off when
  // there is no content, as well as when the caller disables it.
  if (!isProcessing)
    return (
      <Button
        type="submit"
        size="icon"
        aria-label="Send message"
        data-tutorial="send-button"
        className={ROUND}
        disabled={disabled || !hasContent}
        // The input keeps the focus, which a send would give back to it anyway.
        onMouseDown={(event) => event.preventDefault()}
      >
        <ArrowUp className="size-4" />
      </Button>
    );
  // Neither disabled nor hasContent is read during a turn, so Stop stays available with an empty
  // or disabled field. Without its callback the background button stays in place but disabled,
  // which keeps Stop where it is.
  return (
    <>
      <Button
        variant="secondary"
        size="icon"
        title="Run in background"
        aria-label="Run in background"
        className={ROUND}
        disabled={!onBackground}
        onClick={() => onBackground?.()}
      >
        <SendToBack className="size-3.5" />
      </Button>
      <Button
        size="icon"
        title="Stop"
        aria-label="Stop"
        data-tutorial="stop-button"
        className={ROUND}
        onClick={() => onStop?.(false)}
      >
        <Square className="size-2.5 fill-current" />
      </Button>
    </>
  );
}
