/*
 * Places the open card above a row of minimized ones that scrolls sideways. It decides where cards
 * go and leaves their content to the caller's render function, which is told which of the two
 * forms to draw. The two places have separate parents, so a card that opens or closes is mounted
 * anew and plays its entrance animation, unless the user prefers reduced motion.
 */
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import type { ReactNode } from 'react';

interface ActionCardTrayLayoutProps {
  /**
   * Should not be in the minimized list as well, or it would be drawn twice.
   */
  expanded: ActionCard | undefined;
  minimized: ActionCard[];
  renderCard: (card: ActionCard, minimized: boolean) => ReactNode;
}

/** Only the cards take the pointer: the transcript beside them stays in reach. */
export function ActionCardTrayLayout({ expanded, minimized, renderCard }: ActionCardTrayLayoutProps) {
  if (!expanded && minimized.length === 0) return null;
  return (
    <section data-action-cards aria-label="Action cards" className="flex flex-col items-end gap-2">
      {expanded && (
        <div
          key={expanded.id}
          className="motion-safe:animate-pop-in pointer-events-auto w-125 max-w-full origin-bottom-right"
        >
          {renderCard(expanded, false)}
        </div>
      )}
      {minimized.length > 0 && (
        <div
          className="scrollbar-hide pointer-events-auto -mx-1 -my-2 max-w-full overflow-x-auto [mask-image:linear-gradient(to_right,transparent,black_4px,black_calc(100%-4px),transparent)]"
          // Most mice have no other way along it.
          onWheel={({ currentTarget, deltaY }) => currentTarget.scrollBy({ left: deltaY })}
        >
          <div className="flex w-max gap-2 px-1 py-2">
            {minimized.map((card) => (
              <div key={card.id} className="motion-safe:animate-pop-in">
                {renderCard(card, true)}
              </div>
            ))}
          </div>
        </div>
      )}
    </section>
  );
}
