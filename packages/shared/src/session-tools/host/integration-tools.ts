/*
 * Lets the agent search the catalog of apps and have the user asked to sign in to one. Both tools
 * work through callbacks that the host has registered for the session. A search gives the agent
 * slugs; a connect call then searches the catalog anew for the slug it gets, decides whether this
 * app and account can be offered, and hands a request to onAuthRequest. The answer says that a
 * card was shown and tells nothing of how the sign-in ended.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { tool } from '@ostral/claude-agent-sdk/tools';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { readDisplaySlug, toDisplaySlug } from '@ostral/core/integrations/display-slug';
import { displayNameForSlug } from '@ostral/core/integrations/integration-names';
import { CONNECT_SOURCE_TOOL_NAME } from '@ostral/core/tools/connect-source';
import { z } from 'zod';
import { isOfferedByBackend } from '../../backend/backend-offer';
import { getConfigDir } from '../../config/config-dir';
import { getSessionScopedToolCallbacks, type IntegrationSearchItem } from '../session-scoped-tool-callbacks';
import type { SessionToolScope } from '../tool-family';
import { errorResult, type ToolResult, textResult } from '../tool-result';

/** Only with the hosted service is the list of apps not the user's own. */
function adviseOnMissingApp(): string {
  const remedy = isOfferedByBackend('appCatalog')
    ? 'A service with an MCP server can be added by the user in Settings, under Local MCPs.'
    : `An app can be connected once the user has listed its MCP server (streamable HTTP) in "${join(getConfigDir(), 'backend/connectors.json')}", as in {"connectors": [{"slug": "gmail", "name": "Gmail", "url": "https://…", "headers": {"Authorization": {"prefix": "Bearer ", "variable": "GMAIL_MCP_TOKEN"}}, "selfIdentifiers": ["you@example.com"]}]}, where "variable" names the environment variable with the secret, and "selfIdentifiers" holds the user's own address there, or their replies go to themselves, too.`;
  return `${remedy} Until then, use the service in the browser, but send nothing there: give the user the text.`;
}

const MAX_LISTED_HITS = 20;
/** Names of the managed browser, which the agent already has and nobody can connect. */
const BUILT_IN_SLUGS = new Set(['chrome-browser', 'chrome', 'chrome-devtools', 'browser']);

async function discoverIntegrations(sessionId: string, query: string): Promise<ToolResult> {
  const search = getSessionScopedToolCallbacks(sessionId)?.searchIntegrations;
  if (!search) return errorResult('Managed integration search is unavailable in this environment.');
  // The query arrives trimmed, so one made of spaces passes the schema's minimum length and is
  // stopped here.
  if (!query) return errorResult('Please provide a non-empty search query.');
  try {
    const hits = await search(query);
    // An empty list is a plain answer with advice on how to add the app, while a search that
    // throws becomes an error without it.
    if (hits.length === 0) return textResult(`No integrations found for "${query}". ${adviseOnMissingApp()}`);
    // The heading counts all hits, the list stops at the limit: of 35 hits it says 35 and shows
    // the first 20, in the order the search gave them.
    const lines = hits
      .slice(0, MAX_LISTED_HITS)
      .map(
        ({ slug, name, description, connected }) =>
          `- ${name} (\`${slug}\`${connected.length > 0 ? ', connected' : ''})${description && `: ${description}`}`,
      );
    return textResult([`Found ${hits.length} matching integration(s):`, ...lines].join('\n'));
  } catch (error) {
    return errorResult(`Search failed: ${toErrorMessage(error)}`);
  }
}

/** A card would have the user sign in to what they know to be connected. */
function describeConnected({ name, slug, hasOneAccount, connected }: IntegrationSearchItem): string {
  // Account indexes start at zero, so the number of connected accounts serves as the next index:
  // with "gmail" connected once, index 1 gives "gmail-2".
  const another = hasOneAccount
    ? 'It can have no second account.'
    : `For another account of it, ask for "${toDisplaySlug(slug, connected.length)}".`;
  return `${name} is connected already. If its tools are not loaded yet, load them via tool search with query "+${slug}". If there are none, its server did not answer, or this work is limited to other apps: tell the user so. To sign in to it anew, the user disconnects it under Connected Apps and connects it again. ${another}`;
}

async function connectSource(
  { sessionId, workspaceId }: SessionToolScope,
  wanted: string,
): Promise<ToolResult> {
  const { onAuthRequest, searchIntegrations } = getSessionScopedToolCallbacks(sessionId) ?? {};
  // Only this callback is required. Without searchIntegrations, hits stays undefined below, just
  // as after a failed search.
  if (!onAuthRequest) return errorResult('Auth request presentation is unavailable in this environment.');
  if (!wanted) return errorResult('slug is required.');
  if (BUILT_IN_SLUGS.has(wanted.toLowerCase())) {
    return errorResult(
      `"${wanted}" is a built-in tool, not a connectable integration. Chrome browser tools are already available in this session — if their schemas are not yet loaded, load them via tool search with query "+chrome-browser".`,
    );
  }

  // A catalog that cannot be read must not keep the user from signing in.
  const account = readDisplaySlug(wanted);
  // The base slug is searched, so that "gmail-2" finds the entry of "gmail". Undefined hits mean
  // that nothing is known of the catalog, whereas an empty list means that the app is not in it.
  const hits = await searchIntegrations?.(account.slug).catch(() => undefined);
  // A search may return loose matches, so a hit counts only if its whole slug or name equals the
  // text, in whatever case.
  const findApp = (name: string) =>
    hits?.find((hit) => [hit.slug, hit.name].some((text) => text.toLowerCase() === name.toLowerCase()));
  // The full text is tried before the base slug, so that an app whose own slug ends in a number is
  // not taken for a further account of another app.
  const named = findApp(wanted);
  const listed = named ?? findApp(account.slug);
  if (hits && !listed) {
    return errorResult(`"${wanted}" is not available as a managed integration. ${adviseOnMissingApp()}`);
  }
  // The listed slug wins over the agent's spelling: "Notion" becomes "notion", and "notion-2" is
  // built anew from the listed "notion" and the account index. With no catalog to compare, the
  // wanted slug goes through as it is.
  const slug = named?.slug ?? (listed ? toDisplaySlug(listed.slug, account.accountIndex) : wanted);
  // An app limited to one account is refused once it has any connection, other apps only when this
  // very account is connected.
  if (listed?.connected.some((own) => own === slug || listed.hasOneAccount))
    return errorResult(describeConnected(listed));

  const displayName = listed?.name ?? displayNameForSlug(slug);
  await onAuthRequest({
    // The agent may ask for several apps at once.
    requestId: `${randomUUID()}-connect-source`,
    sessionId,
    sourceSlug: slug,
    sourceName: displayName,
    displayName,
    ...(listed?.icon && { displayIcon: listed.icon }),
    workspaceId,
  });
  return textResult(
    `Authentication requested for "${slug}". An auth card has been shown to the user. The session will resume once they complete sign-in.`,
  );
}

export function createDiscoverIntegrationsTool(sessionId: string) {
  return tool(
    'discover_integrations',
    "Discover available apps and integrations by keyword. The answer gives each hit's slug, name and description, so that you can pass the right slug to connect_source. To load the schema of a specific tool, use tool search instead.",
    { query: z.string().min(1).describe('User intent or integration keyword to search for') },
    ({ query }) => discoverIntegrations(sessionId, query.trim()),
    { alwaysLoad: true },
  );
}

/**
 * It takes the whole scope and not just the session's id, because the request also carries the
 * workspace's id.
 */
export function createConnectSourceTool(scope: SessionToolScope) {
  return tool(
    CONNECT_SOURCE_TOOL_NAME,
    'Connect a managed integration by its slug. Find the slug with discover_integrations first. The user completes the sign-in in their browser.',
    { slug: z.string().min(1).describe('Integration slug to connect (e.g., gmail, slack, notion)') },
    ({ slug }) => connectSource(scope, slug.trim()),
    { alwaysLoad: true },
  );
}
