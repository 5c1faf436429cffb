import { createIntegrationRegistry } from '@ostral/action-cards-core/registry';
import { getPhoneCallsEnabled } from '@ostral/shared/config/phone-settings';
import { createConfiguredProvider } from '@ostral/shared/phone/providers';
import { gmailSendIntegration } from './email/gmail';
import { outlookSendIntegration } from './email/outlook';
import { googleCalendarCreateEventIntegration } from './google-calendar';
import { imessageSendIntegration } from './imessage/imessage';
import { instagramSendIntegration } from './messaging/instagram';
import { linkedinInviteIntegration, linkedinSendIntegration } from './messaging/linkedin';
import { telegramSendIntegration } from './messaging/telegram';
import { twitterSendIntegration } from './messaging/twitter';
import { whatsappSendIntegration } from './messaging/whatsapp';
import { createPhoneCallIntegration } from './phone-call';
import { slackSendIntegration } from './slack/slack';

/** Sorted by kind, which is the order in which the agent sees them. */
export const actionCardIntegrationRegistry = createIntegrationRegistry([
  gmailSendIntegration,
  googleCalendarCreateEventIntegration,
  imessageSendIntegration,
  instagramSendIntegration,
  linkedinInviteIntegration,
  linkedinSendIntegration,
  outlookSendIntegration,
  createPhoneCallIntegration({ getPhoneCallsEnabled, createConfiguredProvider }),
  slackSendIntegration,
  telegramSendIntegration,
  twitterSendIntegration,
  whatsappSendIntegration,
]);
