import type { ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import { memo, useEffect, useRef, useState } from 'react';
import { bindCardHandlers, forgetSentCard, isSendStarted, useActionCardHandlers } from '../card-handlers';
import { renderActionCard } from '../render-action-card';
import { useCardsShownIn, useSessionActionCards } from '../use-session-action-cards';
import { ActionCardTrayLayout } from './action-card-tray-layout';
import { nextSendableCardId } from './tray-targets';
import { useTrayShortcut } from './use-tray-shortcut';

const SENT_CARD_LINGER_MS = 1500;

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
  const [expandedId, setExpandedId] = useState<string | null>(null);
  /** Held from the start of a send, since the list can lose the card before the send answers. */
  const [leaving, setLeaving] = useState<ActionCard[]>([]);
  const leavingHere = useCardsShownIn(sessionId, leaving);
  const onShortcutSendRegister = useTrayShortcut(cards, expandedId, setExpandedId);
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  async function send(card: ActionCard, ...approved: [CardParams, boolean?]): Promise<void> {
    if (isSendStarted(card.id)) return;
    if (card.id === expandedId) setExpandedId(nextSendableCardId(cards, card.id));
    setLeaving((held) => [...held, card]);
    const release = () => setLeaving((held) => held.filter(({ id }) => id !== card.id));
    if (!(await handlers.onSend(card, ...approved))) return release();
    // Outlives the tray, because the draft has to go wherever the user is by then.
    setTimeout(() => {
      if (isShown.current) release();
      forgetSentCard(card.id);
    }, SENT_CARD_LINGER_MS);
  }

  const shown = [...cards, ...leavingHere.filter((card) => !cards.some(({ id }) => id === card.id))];
  return (
    <ActionCardTrayLayout
      expanded={shown.find(({ id }) => id === expandedId)}
      minimized={shown.filter(({ id }) => id !== expandedId)}
      renderCard={(card, minimized) =>
        renderActionCard({
          ...bindCardHandlers(card, handlers),
          minimized,
          onSend: (...approved) => void send(card, ...approved),
          onToggleMinimize: () => setExpandedId(minimized ? card.id : null),
          onShortcutSendRegister,
          onOpenUrl,
        })
      }
    />
  );
});
