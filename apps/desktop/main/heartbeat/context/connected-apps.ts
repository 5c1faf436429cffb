/*
 * Turns a workspace's integration catalog into the lines of text that tell the agent which apps it
 * has. The Slack helpers work on those finished lines and not on the catalog, so the format
 * written by the formatter and the pattern that reads it back have to change together.
 */
import { toDisplaySlug } from '@ostral/core/integrations/display-slug';
import type { IntegrationCatalogItem } from '@ostral/core/integrations/integration';
import { onOneLine } from '@ostral/core/text/quoted-text';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { mainLog } from '@ostral/shared/logging/logger';
import { fetchCatalogItems } from '../../integrations/catalog-fetch';

/**
 * Captures the slug after the opening bracket: "(slack-2: Acme" gives "slack-2", and "(slack)"
 * gives "slack". What follows must be a colon, comma, closing bracket or the end, so "(slackbot)"
 * does not match.
 */
const SLACK_NAMESPACE = /\((slack(?:-\d+)?) *(?:[:),]|$)/i;

/** One line for each account, such as "- Slack: connected (slack-2: Acme, source_id=42)". */
export function formatHeartbeatCatalogItem({
  name,
  slug,
  provider,
  status,
  connectedAccounts,
}: Pick<IntegrationCatalogItem, 'name' | 'slug' | 'provider' | 'status' | 'connectedAccounts'>): string[] {
  if (!name.trim() || status === 'available') return [];
  if (connectedAccounts.length === 0) return [`- ${name}: ${status} (${provider || 'unknown'})`];
  return connectedAccounts.map((account) => {
    // A label that is missing or blank gives way to the account's other one. With neither, the
    // line has the slug alone.
    const label = [account.label, account.accountLabel].find((text) => text?.trim());
    const details = `${label ? `: ${onOneLine(label)}` : ''}${account.id ? `, source_id=${account.id}` : ''}`;
    // The index counts from 0 and the slug shown from 1, so index 1 of "slack" reads "slack-2".
    return `- ${name}: ${account.state} (${toDisplaySlug(slug, account.accountIndex)}${details})`;
  });
}

/** Null when the list cannot be read: a run without its apps can still look at the chats. */
export async function fetchConnectedApps(
  backendFetch: BackendFetch,
  workspaceId: string,
): Promise<string[] | null> {
  try {
    return (await fetchCatalogItems(backendFetch, workspaceId)).flatMap(formatHeartbeatCatalogItem);
  } catch (error) {
    mainLog.warn('HeartbeatService: failed to fetch integrations, using empty list', error);
    return null;
  }
}

export function hasConnectedSlackApp(lines: readonly string[]): boolean {
  return lines.some((line) => /slack/i.test(line));
}

export function buildSlackWorkspacesBlock(lines: readonly string[]): string {
  // Lines without a match add nothing, and a slug found twice is listed once, at its first place.
  const namespaces = [...new Set(lines.flatMap((line) => SLACK_NAMESPACE.exec(line)?.[1] ?? []))];
  if (namespaces.length === 0) return '';
  // The empty last item ends the block with a line break.
  return ['<slack_workspaces>', ...namespaces.map((name) => `- ${name}`), '</slack_workspaces>', ''].join(
    '\n',
  );
}
