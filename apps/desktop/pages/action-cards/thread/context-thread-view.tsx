/*
 * Shows the messages that a card answers, either as chat bubbles with their thread replies or as a
 * plain list of emails. Both layouts draw a message with the same view and key, and differ in what
 * surrounds it. A long list of emails is folded to its first and last until the user reveals the
 * rest. The component is memoized, so it skips a redraw by its parent while it gets the same
 * messages array and layout.
 */
import type { ContextMessage } from '@ostral/action-cards-core/context-message';
import { memo, useState } from 'react';
import { cn } from '../../ui/cn';
import { ContextMessageView, contextMessageKey } from './context-message-view';
import { ThreadRepliesBlock } from './thread-replies-block';

function ContextMessageBubble({ message }: { message: ContextMessage }) {
  return (
    <div
      data-context-message-bubble="true"
      className={cn(
        'w-fit max-w-[85%] rounded-xl px-3 py-2',
        message.fromSelf ? 'ml-auto bg-accent/10' : 'bg-foreground/5',
      )}
    >
      <ContextMessageView message={message} />
      <ThreadRepliesBlock message={message} />
    </div>
  );
}

/**
 * The lines on both sides of the text are the button's own pseudo-elements, so they can be clicked
 * too.
 */
function HiddenEmailsDivider({ count, onReveal }: { count: number; onReveal: () => void }) {
  return (
    <button
      type="button"
      className="focus-ring flex w-full items-center gap-2 rounded-sm text-muted-foreground text-xs before:h-px before:flex-1 before:bg-border after:h-px after:flex-1 after:bg-border hover:text-foreground"
      onClick={onReveal}
    >
      {count === 1 ? '1 hidden email' : `${count} hidden emails`}
    </button>
  );
}

function ContextEmailList({ messages }: { messages: ContextMessage[] }) {
  // Goes one way: once revealed, the emails stay so until the list is unmounted.
  const [isRevealed, setRevealed] = useState(false);
  const blocks = messages.map((message, index) => (
    <ContextMessageView key={contextMessageKey(message, index)} message={message} />
  ));
  // Two emails are already the first and the last, so there is nothing to fold. Of five, the first
  // and last are shown around "3 hidden emails".
  if (isRevealed || blocks.length <= 2) return blocks;
  return (
    <>
      {blocks[0]}
      <HiddenEmailsDivider count={blocks.length - 2} onReveal={() => setRevealed(true)} />
      {blocks.at(-1)}
    </>
  );
}

/** The conversation that a card answers. The reversed column starts it scrolled to its newest message. */
export const ContextThreadView = memo(function ContextThreadView({
  messages,
  layout,
}: {
  /**
   * Expected oldest first, as the column starts at its lower end, where the last message stands.
   */
  messages: ContextMessage[];
  layout: 'chat' | 'email';
}) {
  // Leaves out the bordered box too, which would otherwise keep its minimum height with nothing in
  // it.
  if (messages.length === 0) return null;
  return (
    <div
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the earlier messages are scrolled from the keyboard
      tabIndex={0}
      className="focus-ring scrollbar-hide flex min-h-12 flex-col-reverse overflow-y-auto border-b"
    >
      <div className={cn('p-3', layout === 'chat' ? 'space-y-2' : 'space-y-3')}>
        {layout === 'chat' ? (
          messages.map((message, index) => (
            <ContextMessageBubble key={contextMessageKey(message, index)} message={message} />
          ))
        ) : (
          <ContextEmailList messages={messages} />
        )}
      </div>
    </div>
  );
});
