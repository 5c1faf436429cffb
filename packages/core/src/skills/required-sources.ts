import { baseSlugOf } from '../integrations/display-slug';

export type IntegrationUsability = 'usable' | 'needs_action' | 'absent';

const USABILITY_BY_STATUS = new Map<string, IntegrationUsability>([
  ['connected', 'usable'],
  ['degraded', 'usable'],
  ['provider_unavailable', 'usable'],
  ['permission_limited', 'usable'],
  ['auth_required', 'needs_action'],
  ['setup_failed', 'needs_action'],
  ['pending', 'needs_action'],
  ['failed', 'needs_action'],
  ['available', 'absent'],
]);

/** Nothing for a status this version does not know. */
export function classifyIntegrationUsability(
  status: string | null | undefined,
): IntegrationUsability | undefined {
  return status ? USABILITY_BY_STATUS.get(status) : 'absent';
}

export function isIntegrationActive(integration: { status?: string } | null | undefined): boolean {
  return classifyIntegrationUsability(integration?.status) === 'usable';
}

/** True when both name the same app, whichever of its accounts ("gmail", "gmail-2"). */
export function integrationSlugMatches(connectedSlug: string, requiredSlug: string): boolean {
  return baseSlugOf(connectedSlug) === baseSlugOf(requiredSlug);
}

/** The required apps of which no account is usable. */
export function getMissingRequiredSources(
  requiredSlugs: readonly string[],
  integrations: readonly { id: string; status?: string }[],
): string[] {
  const usable = integrations.filter(isIntegrationActive);
  const missing = requiredSlugs.filter((slug) => !usable.some(({ id }) => integrationSlugMatches(id, slug)));
  return [...new Set(missing.map(baseSlugOf))];
}
