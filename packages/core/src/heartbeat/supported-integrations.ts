/*
 * Decides whether an integration counts for the heartbeat, whichever account of the app it names.
 * A display slug is first reduced to the app's own slug, so "slack-2" is looked up as "slack". The
 * check for a connection builds on that and adds the status.
 */
import { baseSlugOf } from '../integrations/display-slug';
import type { IntegrationListItem } from '../integrations/integration';

/** Connecting one of these turns the heartbeat on for the workspace. */
const HEARTBEAT_SUPPORTED_INTEGRATION_SLUGS = new Set([
  'gmail',
  'google-calendar',
  'imessage',
  'asana',
  'box',
  'calendly',
  'clickup',
  'dropbox',
  'github',
  'google-workspace',
  'intercom',
  'linear',
  'monday',
  'notion',
  'one-drive',
  'outlook',
  'slack',
  'teams',
  'trello',
  'zendesk',
]);

/** "slack" for "slack-2", the second account. */
export function normalizeHeartbeatIntegrationSlug(displaySlug: string): string {
  return baseSlugOf(displaySlug);
}

export function isHeartbeatSupportedIntegration(displaySlug: string): boolean {
  return HEARTBEAT_SUPPORTED_INTEGRATION_SLUGS.has(normalizeHeartbeatIntegrationSlug(displaySlug));
}

export function isConnectedHeartbeatSupportedIntegration({
  id,
  status,
  connectedAccounts = [],
}: Pick<IntegrationListItem, 'id' | 'status' | 'connectedAccounts'>): boolean {
  // One connected account is enough: an app whose own status is "degraded" still counts if its
  // second account is connected.
  return (
    isHeartbeatSupportedIntegration(id) &&
    (status === 'connected' || connectedAccounts.some(({ state }) => state === 'connected'))
  );
}
