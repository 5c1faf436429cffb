/*
 * Holds which of a session's cards is open and connects the cards to their handlers, the layout
 * and the keyboard shortcut. A card can be opened by its own toggle, by the shortcut, or by a send
 * that moves on to the next draft. Each rendered card is also given the function with which it
 * registers its sender for the shortcut.
 */
import type { ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import { memo, useState } from 'react';
import { bindCardHandlers, useActionCardHandlers } from '../card-handlers';
import { renderActionCard } from '../render-action-card';
import { useSessionActionCards } from '../use-session-action-cards';
import { ActionCardTrayLayout } from './action-card-tray-layout';
import { nextSendableCardId } from './tray-targets';
import { useTrayShortcut } from './use-tray-shortcut';

interface ActionCardTrayProps {
  workspaceId: string;
  sessionId: string;
  onOpenUrl: (url: string) => void;
}

/** A session's open cards above its composer: pills, and at most one card open. */
export const ActionCardTray = memo(function ActionCardTray({
  workspaceId,
  sessionId,
  onOpenUrl,
}: ActionCardTrayProps) {
  const handlers = useActionCardHandlers(workspaceId);
  const cards = useSessionActionCards(sessionId);
  // May name a card that has left the list. No card is then found to expand, and the rest are all
  // minimized.
  const [expandedId, setExpandedId] = useState<string | null>(null);
  const onShortcutSendRegister = useTrayShortcut(cards, expandedId, setExpandedId);

  /** The next draft opens once the user has seen this one go. Any sooner, a second press would send it unread. */
  async function send(card: ActionCard, ...approved: [CardParams, boolean?]): Promise<void> {
    // Worked out before the wait, from the list in which the sent card still has its place, as the
    // search starts after it.
    const next = nextSendableCardId(cards, sessionId, card.id);
    // Moves on only if the send succeeded and this card is still the open one. A card that the
    // user opened in the meantime stays open.
    if (await handlers.onSend(card, ...approved)) setExpandedId((id) => (id === card.id ? next : id));
  }

  return (
    <ActionCardTrayLayout
      expanded={cards.find(({ id }) => id === expandedId)}
      minimized={cards.filter(({ id }) => id !== expandedId)}
      renderCard={(card, minimized) =>
        renderActionCard({
          ...bindCardHandlers(card, handlers),
          minimized,
          onSend: (...approved) => void send(card, ...approved),
          // Opening a pill replaces the id, which minimizes whichever card was open before.
          onToggleMinimize: () => setExpandedId(minimized ? card.id : null),
          onShortcutSendRegister,
          onOpenUrl,
        })
      }
    />
  );
});
