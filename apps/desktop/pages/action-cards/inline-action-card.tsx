import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { useState } from 'react';
import { type ActionCardHandlers, bindCardHandlers } from './card-handlers';
import { renderActionCard } from './render-action-card';

/** A card in the flow of a page. It starts open, and has no keyboard shortcut. */
export function InlineActionCard({ card, handlers }: { card: ActionCard; handlers: ActionCardHandlers }) {
  const [minimized, setMinimized] = useState(false);

  return renderActionCard({
    ...bindCardHandlers(card, handlers),
    onSend: (...approved) => void handlers.onSend(card, ...approved),
    minimized,
    onToggleMinimize: () => setMinimized(!minimized),
  });
}
