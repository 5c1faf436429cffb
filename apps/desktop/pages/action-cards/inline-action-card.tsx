import type { ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import { useState } from 'react';
import { invalidateResource } from '../stores/data/data-store';
import { type ActionCardHandlers, bindCardHandlers, forgetSentCard } from './card-handlers';
import { renderActionCard } from './render-action-card';

/** A card in the flow of a page. It starts open, and has no keyboard shortcut. */
export function InlineActionCard({ card, handlers }: { card: ActionCard; handlers: ActionCardHandlers }) {
  const [minimized, setMinimized] = useState(false);

  async function send(...approved: [CardParams, boolean?]): Promise<void> {
    if (!(await handlers.onSend(card, ...approved))) return;
    // The card shows what was sent until the list has lost it.
    await invalidateResource('actionCards');
    forgetSentCard(card.id);
  }

  return renderActionCard({
    ...bindCardHandlers(card, handlers),
    onSend: (...approved) => void send(...approved),
    minimized,
    onToggleMinimize: () => setMinimized(!minimized),
  });
}
