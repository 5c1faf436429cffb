/*
 * Turns a link into one of three targets, or null if it fits none. The host decides: 'return' and
 * 'auth' are reserved, and any other host is taken as a workspace id, whose existence is not
 * checked here.
 */
import { withoutQuery } from '@ostral/core/links/without-query';
import { mainLog } from '@ostral/shared/logging/logger';
import { recordError } from '@ostral/shared/telemetry/record-error';

export type DeepLinkTarget =
  | { kind: 'app-return' }
  | { kind: 'auth-callback'; code: string; state: string }
  | { kind: 'workspace'; workspaceId: string; view?: string };

export function resolveDeepLinkScheme(isPackaged: boolean, env: NodeJS.ProcessEnv = process.env): string {
  // A blank override counts as none.
  return env.OSTRAL_DEEPLINK_SCHEME?.trim() || (isPackaged ? 'ostral' : 'ostral-dev');
}

export function parseAuthCallback({ searchParams }: URL): DeepLinkTarget | null {
  // Values are decoded before trimming, so '%20a' gives 'a' and '%20' alone gives null.
  const code = searchParams.get('code')?.trim();
  const state = searchParams.get('state')?.trim();
  return code && state ? { kind: 'auth-callback', code, state } : null;
}

export function parseDeepLink(link: string, scheme: string): DeepLinkTarget | null {
  const url = URL.parse(link);
  if (!url) {
    mainLog.warn('[DeepLink] Failed to parse URL:', withoutQuery(link));
    recordError(new Error('Invalid URL'), { 'error.type': 'deep_link_parse_failure' });
    return null;
  }
  const { protocol, host, pathname } = url;
  if (protocol !== `${scheme}:` || !host) return null;
  if (host === 'return') return pathname === '' || pathname === '/' ? { kind: 'app-return' } : null;
  if (host === 'auth') return pathname === '/callback' ? parseAuthCallback(url) : null;

  // Empty segments fall away, so '//sessions//abc/' becomes '/sessions/abc', and a bare '/' gives
  // no view at all.
  const path = pathname.split('/').filter(Boolean).join('/');
  return { kind: 'workspace', workspaceId: host, ...(path && { view: `/${path}` }) };
}
