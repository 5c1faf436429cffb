import { createIntegrationRegistry } from '@ostral/action-cards-core/registry';
import { gmailSendIntegration } from './email/gmail';
import { outlookSendIntegration } from './email/outlook';
import { googleCalendarCreateEventIntegration } from './google-calendar';

/** Sorted by kind, which is the order in which the agent sees them. */
export const actionCardIntegrationRegistry = createIntegrationRegistry([
  gmailSendIntegration,
  googleCalendarCreateEventIntegration,
  outlookSendIntegration,
]);
