/*
 * Draws the items that are neither messages, system rows nor tool groups: cards, sign-in requests
 * and the wait for the model. A card renders itself from its call and result, while the other two
 * kinds share one wrapper and depend on the session's running state.
 */
import { useEffect, useState } from 'react';
import { WrittenAtContext } from '../../rich-content/written-at';
import { Spinner } from '../../ui/spinner';
import { AuthRequestStateSlot } from '../cards/auth/auth-request-slots';
import type { TranscriptPrimitive } from './render-item';

function AwaitingModelOutputIndicator() {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    const start = Date.now();
    // Each tick measures from the start time instead of adding one, so late ticks do not make the
    // count lag. The render it causes also reads `navigator.onLine` afresh, and so a lost
    // connection shows within about a second.
    const timer = setInterval(() => setSeconds(Math.floor((Date.now() - start) / 1000)), 1000);
    return () => clearInterval(timer);
  }, []);
  return (
    <div
      role="status"
      aria-label="Awaiting model output"
      data-transcript-state-rendering="awaiting-model-output"
      className="flex h-6 select-none items-center gap-2 text-muted-foreground"
    >
      <Spinner />
      <span>
        {navigator.onLine ? 'Thinking…' : 'This computer is offline. Waiting for the model…'}
        {/* A screen reader would announce every tick. */}
        {seconds > 0 && (
          <span aria-hidden className="tabular-nums">
            {' '}
            {seconds}s
          </span>
        )}
      </span>
    </div>
  );
}

export function TranscriptPrimitiveView({ item }: { item: TranscriptPrimitive }) {
  if (item.kind === 'card') {
    const { card, toolUse, result, writtenAt } = item;
    // A card may render nothing. `empty:hidden` then removes the wrapper, whose padding would
    // otherwise leave a gap.
    return (
      <div
        data-transcript-primitive={card.primitive}
        data-transcript-primitive-kind={card.kind}
        className="py-1 empty:hidden"
      >
        <WrittenAtContext value={writtenAt}>{card.render({ toolUse, result })}</WrittenAtContext>
      </div>
    );
  }
  return (
    <div
      data-transcript-primitive="state-rendering"
      data-transcript-primitive-kind={item.kind}
      className="empty:hidden"
    >
      {item.kind === 'auth-request' ? (
        <AuthRequestStateSlot sourceCallId={item.sourceCallId} />
      ) : (
        <AwaitingModelOutputIndicator />
      )}
    </div>
  );
}
