import { ArrowUp } from 'lucide-react';
import { Button } from '../../ui/button';

/** Also there during a turn, when it queues the message as Enter does. */
export function SendButton({ disabled }: { disabled: boolean }) {
  return (
    <Button
      type="submit"
      size="icon"
      aria-label="Send message"
      data-tutorial="send-button"
      className="size-7 shrink-0 rounded-full"
      disabled={disabled}
    >
      <ArrowUp className="size-4" />
    </Button>
  );
}
