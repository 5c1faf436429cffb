/*
 * Turns the model's proposals into cards for the sprite and works out from the focused window
 * which integration fits it. The site's host decides first and the application's bundle id second.
 * If that integration is available and no card offers it yet, an offer to connect it is put in
 * front.
 */
import { randomUUID } from 'node:crypto';
import type { FloatingSpriteSuggestion } from '@ostral/contract/floating-sprite';
import { extractHost, type FocusedAppSnapshot } from '../focus/focused-app';
import type { SuggestionIntegrationRef } from './capabilities';
import type { ProposedSuggestion } from './suggestion-tool';

/**
 * The patterns are anchored: `(^|\.)linear\.app$` takes `linear.app` and its subdomains but not
 * `mylinear.app`. The host keeps a port other than the default, so `github.com:8443` matches
 * nothing.
 */
const HOST_TO_INTEGRATION_SLUG: [host: RegExp, slug: string][] = [
  [/^mail\.google\.com$/, 'gmail'],
  [/^calendar\.google\.com$/, 'google-calendar'],
  [/^drive\.google\.com$|(^|\.)docs\.google\.com$/, 'google-workspace'],
  [/(^|\.)linear\.app$/, 'linear'],
  [/^github\.com$/, 'github'],
  [/^app\.hubspot\.com$/, 'hubspot'],
  [/(^|\.)notion\.so$/, 'notion'],
  [/^(www\.)?linkedin\.com$/, 'linkedin'],
  [/^web\.whatsapp\.com$/, 'whatsapp'],
];

const BUNDLE_ID_TO_INTEGRATION_SLUG = new Map([
  ['com.tinyspeck.slackmacgap', 'slack'],
  ['com.microsoft.Outlook', 'outlook'],
  ['com.linear', 'linear'],
  ['notion.id', 'notion'],
]);

function resolveIntegrationSlugForSnapshot({ url, bundleId }: FocusedAppSnapshot): string | undefined {
  const host = extractHost(url) ?? '';
  const [, slug] = HOST_TO_INTEGRATION_SLUG.find(([pattern]) => pattern.test(host)) ?? [];
  // The site wins over the application, so a browser showing `github.com` gives `github`; Slack's
  // own application, which has no matching host, is found by its bundle id.
  return slug ?? BUNDLE_ID_TO_INTEGRATION_SLUG.get(bundleId);
}

function buildIntegrationSuggestion({ slug, name }: SuggestionIntegrationRef): FloatingSpriteSuggestion {
  return {
    id: randomUUID(),
    kind: 'integration',
    title: `Connect ${name} to Ostral`,
    detail: `Give Ostral access to ${name} so it can act on what you're working with.`,
    source: 'metadata',
    integrationSlug: slug,
    integrationName: name,
  };
}

/** The model's cards, after an offer to connect the application in front if the model made none. */
export function composeBackendSuggestions(
  proposed: ProposedSuggestion[],
  snapshot: FocusedAppSnapshot,
  available: SuggestionIntegrationRef[],
): FloatingSpriteSuggestion[] {
  const findAvailable = (wanted: string | undefined) => available.find(({ slug }) => slug === wanted);
  const cards = proposed.map(({ kind, title, detail, prompt, integrationSlug }): FloatingSpriteSuggestion => {
    const card = { id: randomUUID(), title, detail, source: 'screen' } as const;
    // A proposal to connect something is of no use without a slug, so it becomes a task and keeps
    // its prompt.
    if (kind === 'task' || !integrationSlug)
      return { ...card, kind: 'task', prompt, includesScreenshot: true, integrationSlug };
    const integrationName = findAvailable(integrationSlug)?.name ?? integrationSlug;
    return { ...card, kind, integrationSlug, integrationName };
  });
  const inFront = findAvailable(resolveIntegrationSlugForSnapshot(snapshot));
  // Only integration cards count here. A task that merely carries the same slug does not replace
  // the offer, so three such tasks become four cards.
  const isOffered = cards.some(
    (card) => card.kind === 'integration' && card.integrationSlug === inFront?.slug,
  );
  return inFront && !isOffered ? [buildIntegrationSuggestion(inFront), ...cards] : cards;
}
