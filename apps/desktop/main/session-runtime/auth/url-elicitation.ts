/*
 * Answers an MCP server that wants the user to visit a page. The request is checked first, and a
 * refused one is declined before anything is registered or opened. An accepted one is entered in
 * the registry, then opened in the browser, then counted in analytics.
 */
import type { ElicitationRequest } from '@anthropic-ai/claude-agent-sdk';
import { parseAllowedExternalUrl } from '@ostral/core/links/external-url';
import { withoutQuery } from '@ostral/core/links/without-query';
import { sessionLog } from '@ostral/shared/logging/logger';
import { openUrl } from '@ostral/shared/process/open-url';
import { track } from '../../analytics/analytics';
import { resolveAuthSourceName } from './auth-elicitation-view';

interface ElicitationOrigin {
  sessionId: string;
  workspaceId: string;
  workspaceRootPath: string;
  /** The tool call that the request belongs to. */
  anchorToolUseId?: string;
}

interface UrlElicitationEntry extends ElicitationOrigin {
  pageHost?: string;
  elicitationId: string;
  mode: 'url';
  sourceSlug: string;
  sourceName: string;
  displayName: string;
  url: string;
  message: string;
  createdAt: number;
}

export interface UrlElicitationRegistry {
  register(entry: UrlElicitationEntry): unknown;
}

interface UrlElicitationDeps extends ElicitationOrigin {
  registry: UrlElicitationRegistry;
  monotonic(): number;
  /** One of the user's own, which no connected app stands behind. */
  isLocalServer: boolean;
}

/**
 * An MCP server asks the user to open a URL. Accepting says only that it was shown: the entry stays pending until
 * the user finishes or cancels the sign-in.
 */
export async function handleUrlElicitation(
  { registry, monotonic, isLocalServer, ...origin }: UrlElicitationDeps,
  elicitation: ElicitationRequest,
): Promise<{ action: 'accept' | 'decline' }> {
  const { serverName, mode, url, elicitationId, message } = elicitation;
  // An entry needs both the URL and the id, so a request that lacks either is declined like one of
  // another mode.
  if (mode !== 'url' || !url || !elicitationId) {
    sessionLog.warn(`[onElicitation] declining unsupported elicitation from ${serverName}: mode=${mode}`);
    return { action: 'decline' };
  }
  // The URL comes from the server, so it is checked before it is stored or opened. Log lines carry
  // it without its query, which may hold sign-in parameters.
  if (!parseAllowedExternalUrl(url)) {
    sessionLog.warn(`[onElicitation] refusing unsafe external URL from ${serverName}: ${withoutQuery(url)}`);
    return { action: 'decline' };
  }

  // A server `my-crm` that sends neither name nor title gets the display name "my-crm" and the
  // source name "My Crm".
  const displayName = elicitation.displayName ?? elicitation.title ?? serverName;
  const sourceName = resolveAuthSourceName(serverName, displayName);
  registry.register({
    ...origin,
    elicitationId,
    mode,
    sourceSlug: serverName,
    sourceName,
    displayName,
    url,
    message,
    ...(isLocalServer && { pageHost: new URL(url).host }),
    createdAt: monotonic(),
  });
  // A failed launch is only logged, and the request is still accepted.
  await openUrl(url).catch((error: unknown) =>
    sessionLog.warn(`[onElicitation] shell.openExternal failed for ${withoutQuery(url)}`, error),
  );
  track('desktop_auth_request_presented', {
    session_id: origin.sessionId,
    workspace_id: origin.workspaceId,
    source_provider: serverName,
  });
  return { action: 'accept' };
}
