/*
 * Chooses the one button a composer offers: stop while recording, a disabled spinner while
 * starting or transcribing, send when there is a query, and otherwise the microphone. The voice
 * states are checked first, so a query brings up the send button only once `state` is idle.
 */
import { Mic, SendHorizontal, Square } from 'lucide-react';
import { AnimatePresence, motion } from 'motion/react';
import type { ComponentProps } from 'react';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { Spinner } from '../../ui/spinner';
import { BUBBLE_STATES, bubbleFadeVariants } from './bubble-motion';

interface BubbleComposerActionProps {
  state: 'idle' | 'starting' | 'recording' | 'transcribing';
  /**
   * If false, an idle composer without a query shows no button at all.
   */
  voiceSupported: boolean;
  hasQuery: boolean;
  /**
   * Serves both to start and to stop a recording, so the owner has to tell from its own state
   * which is meant.
   */
  onMicClick: () => void;
  submitDisabled?: boolean;
}

/**
 * The caller's props are spread last and can replace the variant and size, while `className` is
 * taken out first and merged with the defaults.
 */
function Action({ className, ...button }: ComponentProps<typeof Button>) {
  return (
    <Button
      variant="ghost"
      size="icon"
      className={cn('size-6 shrink-0 rounded-full', className)}
      {...button}
    />
  );
}

export function BubbleComposerAction({
  state,
  voiceSupported,
  hasQuery,
  onMicClick,
  submitDisabled,
}: BubbleComposerActionProps) {
  if (state === 'recording')
    return (
      <Action aria-label="Stop recording" className="text-destructive" onClick={onMicClick}>
        <Square className="size-3 fill-current" />
      </Action>
    );
  if (state !== 'idle')
    return (
      <Action aria-label={state === 'starting' ? 'Starting' : 'Transcribing'} disabled>
        <Spinner />
      </Action>
    );
  // `mode="wait"` lets the leaving button finish before the next one enters, and the keys tell the
  // two apart. The send button has no click handler: as a submit button it relies on the form
  // around it.
  return (
    <AnimatePresence initial={false} mode="wait">
      {hasQuery ? (
        <motion.span key="send" className="flex" variants={bubbleFadeVariants} {...BUBBLE_STATES}>
          <Action type="submit" aria-label="Send" disabled={submitDisabled}>
            <SendHorizontal className="size-3.5" />
          </Action>
        </motion.span>
      ) : (
        voiceSupported && (
          <Action
            key="record"
            aria-label="Record voice message"
            className="text-muted-foreground hover:text-foreground"
            onClick={onMicClick}
          >
            <Mic className="size-3.5" />
          </Action>
        )
      )}
    </AnimatePresence>
  );
}
