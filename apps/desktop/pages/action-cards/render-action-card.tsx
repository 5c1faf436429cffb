import type { ActionKind } from '@ostral/action-cards-core/action-card';
import type { ReactNode } from 'react';
import { errorBoundaryReporter, rendererErrorReporter } from '../telemetry/error-reporter';
import { SectionErrorBoundary } from '../ui/section-error-boundary';
import { CalendarEventActionCard } from './calendar/calendar-event-action-card';
import { CARD_LOGOS } from './card-logos';
import { EmailActionCard } from './email/email-action-card';
import { MessageActionCard } from './message/message-action-card';
import { PhoneCallActionCard } from './phone-call-action-card';
import type { ActionCardRenderProps } from './render-props';
import { UnsupportedActionCard } from './unsupported-action-card';

type Renderer = (props: ActionCardRenderProps) => ReactNode;

function makeEmailCardRenderer(logo: string): Renderer {
  return (props) => <EmailActionCard {...props} mediumIcon={logo} />;
}

function makeMessageCardRenderer(logo: string, { supportsSendAsText = false } = {}): Renderer {
  return (props) => (
    <MessageActionCard {...props} mediumIcon={logo} supportsSendAsText={supportsSendAsText} />
  );
}

const ACTION_CARD_RENDERERS = new Map<ActionKind, Renderer>([
  ['gmail_send', makeEmailCardRenderer(CARD_LOGOS.gmail)],
  ['outlook_send', makeEmailCardRenderer(CARD_LOGOS.outlook)],
  ['slack_send', makeMessageCardRenderer(CARD_LOGOS.slack)],
  ['whatsapp_send', makeMessageCardRenderer(CARD_LOGOS.whatsapp)],
  ['telegram_send', makeMessageCardRenderer(CARD_LOGOS.telegram)],
  ['instagram_send', makeMessageCardRenderer(CARD_LOGOS.instagram)],
  ['linkedin_send', makeMessageCardRenderer(CARD_LOGOS.linkedin)],
  ['linkedin_invite', makeMessageCardRenderer(CARD_LOGOS.linkedin)],
  ['twitter_send', makeMessageCardRenderer(CARD_LOGOS.twitter)],
  ['imessage_send', makeMessageCardRenderer(CARD_LOGOS.imessage, { supportsSendAsText: true })],
  [
    'google_calendar_create_event',
    (props) => <CalendarEventActionCard {...props} mediumIcon={CARD_LOGOS.googleCalendar} />,
  ],
  ['phone_call', (props) => <PhoneCallActionCard {...props} />],
]);

const reportedKinds = new Set<ActionKind>();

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
  const render = ACTION_CARD_RENDERERS.get(card.kind);
  if (!render) reportUnknownKind(card.kind);
  return (
    <SectionErrorBoundary
      key={card.id}
      title="Could not show this card"
      resetKeys={[card]}
      onError={errorBoundaryReporter('action-card')}
    >
      {render ? render(props) : <UnsupportedActionCard {...props} />}
    </SectionErrorBoundary>
  );
}
