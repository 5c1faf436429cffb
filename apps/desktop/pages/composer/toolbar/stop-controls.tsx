/*
 * Renders two round icon buttons that hold no state of their own and pass their clicks to optional
 * callbacks.
 */
import { SendToBack, Square } from 'lucide-react';
import { Button } from '../../ui/button';

const ROUND = 'size-7 shrink-0 rounded-full';

interface StopControlsProps {
  onStop?: (silent: boolean) => void;
  onBackground?: () => void;
}

/**
 * Without `onBackground` the first button is disabled, while the stop button stays clickable and
 * passes false, so a stop from here is not a silent one.
 */
export function StopControls({ onStop, onBackground }: StopControlsProps) {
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
