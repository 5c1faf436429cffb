/*
 * Lays out the quick panel beside the sprite and fills it from useQuickPanel. The composer hands
 * up a prompt, a card its suggestion and a row its session's id; what comes back as error, loading
 * flag, suggestions and sessions decides which rows are drawn. Of the rectangle, the variant picks
 * the edges to hang from, and the size gives the width and the greatest height.
 */
import { type PanelRectangle, SPRITE_GAP, SPRITE_SIZE } from '@ostral/contract/floating-sprite';
import { AnimatePresence, motion } from 'motion/react';
import { BubbleThinkingIndicator, useDotsTick } from '../heartbeat/bubble/bubble-indicators';
import { BUBBLE_STATES, bubbleStackVariants } from '../heartbeat/bubble/bubble-motion';
import { cn } from '../ui/cn';
import { ErrorRow, SessionRow, SessionsHeading, SuggestionCard } from './panel-items';
import { QuickComposer } from './quick-composer';
import { useQuickPanel } from './use-quick-panel';

/**
 * Further suggestions are dropped. Sessions have no such limit and are only cut off by the panel's
 * height.
 */
const MAX_CARDS = 5;

/** The composer is always next to the sprite, and the list grows away from both. */
export function QuickPanel({ rect, shouldFetch }: { rect: PanelRectangle; shouldFetch: boolean }) {
  // shouldFetch is false for a panel that was already open when the page loaded.
  const panel = useQuickPanel(shouldFetch);
  const tick = useDotsTick(panel.isLoading);
  // Above the sprite the column is reversed: the composer, first in the markup, lands at the
  // bottom beside the sprite. The list inside is not reversed, so an error is its top row either
  // way.
  const isAboveSprite = rect.variant === 'popup' || rect.variant === 'popup-left';
  // This is the panel's edge, not the sprite's. With "sidebar-left" the panel hangs on the left
  // and the sprite on the right; with "popup-left" both are on the left.
  const isLeft = rect.variant === 'sidebar-left' || rect.variant === 'popup-left';

  return (
    <section
      aria-label="Quick task panel"
      className={cn(
        'pointer-events-none absolute flex gap-1.5 overflow-hidden',
        isAboveSprite ? 'flex-col-reverse' : 'flex-col',
        isLeft ? 'left-0' : 'right-0',
      )}
      style={{
        [isAboveSprite ? 'bottom' : 'top']: SPRITE_SIZE + SPRITE_GAP,
        width: rect.width,
        maxHeight: rect.height,
      }}
    >
      <QuickComposer isStarting={panel.isStarting} onSend={panel.startTask} onError={panel.showError} />
      <motion.div
        {...BUBBLE_STATES}
        variants={bubbleStackVariants}
        // What does not fit is cut off at the end of the list, so that an error is always seen.
        className={cn('flex min-h-0 flex-col gap-1.5 overflow-hidden', isLeft ? 'items-start' : 'items-end')}
      >
        <AnimatePresence initial={false}>
          {panel.error && <ErrorRow key="error" message={panel.error} />}
          {panel.isLoading && <BubbleThinkingIndicator key="thinking" tick={tick} />}
          {panel.suggestions.slice(0, MAX_CARDS).map((card) => (
            <SuggestionCard
              key={card.id}
              card={card}
              disabled={panel.isStarting}
              onChoose={() => panel.chooseSuggestion(card)}
            />
          ))}
          {panel.sessions.length > 0 && <SessionsHeading key="heading" appName={panel.appName} />}
          {panel.sessions.map((session) => (
            <SessionRow key={session.id} session={session} onOpen={() => panel.openSession(session.id)} />
          ))}
        </AnimatePresence>
      </motion.div>
    </section>
  );
}
