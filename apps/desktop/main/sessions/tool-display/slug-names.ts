/*
 * Makes readable names out of slugs and joins them into the line shown for a tool call.
 */
import { parseDisplaySlug } from '@ostral/core/integrations/display-slug';
import { displayNameForSlug, stripIntegrationPrefix } from '@ostral/core/integrations/integration-names';
import { capitalize } from '@ostral/core/text/capitalize';

export function slugToDisplayName(slug: string): string {
  const knownName = displayNameForSlug(slug);
  // An unknown slug comes back unchanged, so its words are capitalized here: `my-tools` becomes
  // `My Tools`.
  if (knownName === slug) return slug.split('-').map(capitalize).join(' ');
  // The account index counts from zero: `gmail-2` has index 1 and is shown as `Gmail 2`.
  const account = parseDisplaySlug(slug);
  return account ? `${knownName} ${account.accountIndex + 1}` : knownName;
}

export function humanizeToolSlug(toolSlug: string, serverSlug: string): string {
  return stripIntegrationPrefix(serverSlug, toolSlug)
    .split(/[_-]/)
    .filter(Boolean)
    .map((word) => capitalize(word.toLowerCase()))
    .join(' ');
}

export function buildCompoundDisplayName(connectorName: string, action: string): string {
  return action ? `${connectorName} — ${action}` : connectorName;
}
