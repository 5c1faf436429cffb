/*
 * Picks the view for a card by way of its kind's manifest and wraps it in an error boundary, so
 * that one broken card doesn't take the page down. A kind without a manifest gets the unsupported
 * card and is reported.
 */
import type { ActionKind } from '@ostral/action-cards-core/action-card';
import { type CardShape, manifestForKind } from '@ostral/action-cards-core/manifest';
import type { ComponentType, ReactNode } from 'react';
import { errorBoundaryReporter, rendererErrorReporter } from '../telemetry/error-reporter';
import { SectionErrorBoundary } from '../ui/section-error-boundary';
import { CalendarEventActionCard } from './calendar/calendar-event-action-card';
import { CARD_LOGOS } from './card-logos';
import { EmailActionCard } from './email/email-action-card';
import { MessageActionCard } from './message/message-action-card';
import { PhoneCallActionCard } from './phone-call-action-card';
import type { ActionCardRenderProps, BrandedCardProps } from './render-props';
import { UnsupportedActionCard } from './unsupported-action-card';

/**
 * The Record type makes a new shape a compile error until it has a view. Messages and invitations
 * share one, which tells them apart by the card's action.
 */
const CARD_VIEWS: Record<CardShape, ComponentType<BrandedCardProps>> = {
  email: EmailActionCard,
  message: MessageActionCard,
  invitation: MessageActionCard,
  call: PhoneCallActionCard,
  event: CalendarEventActionCard,
};

/**
 * Lives as long as the module, across all cards and screens.
 */
const reportedKinds = new Set<ActionKind>();

/**
 * Runs during render, which repeats often, so the set limits it to one report for each kind.
 */
function reportUnknownKind(kind: ActionKind): void {
  if (reportedKinds.has(kind)) return;
  reportedKinds.add(kind);
  rendererErrorReporter.info('action_card.unknown_kind', {
    'action_card.kind': kind,
    'log.message': `No renderer registered for action card kind "${kind}" — desktop is behind the backend.`,
  });
}

/** The one way in which a screen draws a card. */
export function renderActionCard(props: ActionCardRenderProps): ReactNode {
  const { card } = props;
  const manifest = manifestForKind(card.kind);
  // Undefined exactly when the kind has no manifest. The card's id is the key below, so another
  // card in the same place starts with fresh state.
  const CardView = manifest && CARD_VIEWS[manifest.shape];
  if (!manifest) reportUnknownKind(card.kind);
  return (
    <SectionErrorBoundary
      key={card.id}
      title="Could not show this card"
      resetKeys={[card]}
      onError={errorBoundaryReporter('action-card')}
    >
      {CardView ? (
        <CardView {...props} mediumIcon={CARD_LOGOS[manifest.platformSlug]} />
      ) : (
        <UnsupportedActionCard {...props} />
      )}
    </SectionErrorBoundary>
  );
}
