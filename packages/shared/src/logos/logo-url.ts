/*
 * Finds a logo address for a service, either at once from tables and the address itself, or by
 * probing the network for a better one. Both ways try a provider's direct icon first, then its
 * known domain, then the host of the service address. They share PROVIDER_ICON_URLS, so an icon
 * that the probing way finds broken is gone for the other as well.
 */
import { debug } from '../logging/debug';
import { extractPublicDomain, extractRootDomain } from './domains';
import { getProviderDomain, PROVIDER_ICON_URLS } from './providers';
import { findSiteIcon, urlExists } from './site-icon';

const DEFAULT_FAVICON_HOST = 't2.gstatic.com';

function faviconServiceUrl(domain: string): string {
  const host = process.env.OSTRAL_FAVICON_HOST || DEFAULT_FAVICON_HOST;
  return `https://${host}/faviconV2?client=SOCIAL&type=FAVICON&fallback_opts=TYPE,SIZE,URL&size=128&url=https://${domain}`;
}

/** The address of a service's logo, worked out without the network. */
export function getLogoUrl(serviceUrl: string, provider?: string): string | null {
  if (provider) {
    const directIcon = PROVIDER_ICON_URLS.get(provider.toLowerCase());
    if (directIcon) return directIcon;
    const providerDomain = getProviderDomain(provider);
    if (providerDomain) return faviconServiceUrl(providerDomain);
  }
  const host = extractPublicDomain(serviceUrl);
  return host && faviconServiceUrl(extractRootDomain(host));
}

async function workingDirectIcon(provider: string): Promise<string | undefined> {
  const url = PROVIDER_ICON_URLS.get(provider.toLowerCase());
  // An unlisted provider returns undefined here, without a request.
  if (!url || (await urlExists(url))) return url;
  PROVIDER_ICON_URLS.delete(provider.toLowerCase());
  debug(`[logo] Direct icon URL broken for "${provider}", falling back to favicon API`);
  return undefined;
}

/** Probes the service's own site for a large icon before it falls back to the favicon service. Never fails. */
export async function getHighQualityLogoUrl(serviceUrl: string, provider?: string): Promise<string | null> {
  if (provider) {
    const directIcon = await workingDirectIcon(provider);
    if (directIcon) return directIcon;
    const providerDomain = getProviderDomain(provider);
    // Passes no provider on, so the recursion goes one level deep at most.
    if (providerDomain) return getHighQualityLogoUrl(`https://${providerDomain}`);
  }
  const host = extractPublicDomain(serviceUrl);
  if (!host) return null;
  // Tries mcp.acme.com before acme.com; the Set avoids probing twice when the host is already the
  // root domain.
  for (const domain of new Set([host, extractRootDomain(host)])) {
    const icon = await findSiteIcon(domain);
    if (icon) return icon;
  }
  return faviconServiceUrl(host);
}
