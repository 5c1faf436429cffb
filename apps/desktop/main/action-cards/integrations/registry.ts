/*
 * Gathers every action card integration into the one registry. Most of them are ready-made
 * objects; the phone call integration is built here because it needs the backend fetch and the
 * settings.
 */
import type { ActionCardIntegration } from '@ostral/action-cards-core/integration';
import type { KnownActionKind } from '@ostral/action-cards-core/manifest';
import { createIntegrationRegistry, type IntegrationRegistry } from '@ostral/action-cards-core/registry';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { getSetting } from '@ostral/shared/config/settings';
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

/**
 * The record is keyed by `KnownActionKind`, so a kind without an integration, or an entry for an
 * unknown kind, fails to type-check. A new kind therefore has to be added here, at its place in
 * the sort order.
 */
export function createActionCardIntegrationRegistry(backendFetch: BackendFetch): IntegrationRegistry {
  /** Sorted by kind, which is the order in which the agent sees them. */
  const integrations: Record<KnownActionKind, ActionCardIntegration> = {
    gmail_send: gmailSendIntegration,
    google_calendar_create_event: googleCalendarCreateEventIntegration,
    imessage_send: imessageSendIntegration,
    instagram_send: instagramSendIntegration,
    linkedin_invite: linkedinInviteIntegration,
    linkedin_send: linkedinSendIntegration,
    outlook_send: outlookSendIntegration,
    phone_call: createPhoneCallIntegration({
      // Read anew at each call, so turning the setting on or off takes effect without building the
      // registry again.
      getPhoneCallsEnabled: () => getSetting('phoneCallsEnabled'),
      // Not the session's own, which is there only once its agent has started.
      createProvider: () => createConfiguredProvider(backendFetch),
    }),
    slack_send: slackSendIntegration,
    telegram_send: telegramSendIntegration,
    twitter_send: twitterSendIntegration,
    whatsapp_send: whatsappSendIntegration,
  };
  // `Object.values` yields string keys like these in the order they were written, so the order of
  // the literal above is the order passed on.
  return createIntegrationRegistry(Object.values(integrations));
}
