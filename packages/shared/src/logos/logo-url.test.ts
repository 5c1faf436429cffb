/*
 * Checks which domain a logo is looked up under, and how a site's own icons are chosen, with fetch
 * replaced so that nothing leaves the machine.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { getHighQualityLogoUrl, getLogoUrl } from './logo-url';

afterEach(() => vi.unstubAllGlobals());

// An unknown provider falls through to the address, which is cut to its root domain; local hosts
// give no logo.
test.each([
  ['nonsense', 'GitHub', 'github.com'],
  ['https://mcp.acme.co.uk/x', 'unknown', 'acme.co.uk'],
  ['http://printer.local', undefined, undefined],
  ['http://10.0.0.1:80', undefined, undefined],
])('the logo of %s (%s) is that of %s', (url, provider, domain) => {
  expect(getLogoUrl(url, provider)?.split('url=https://')[1]).toBe(domain);
});

test('prefers the largest icon that the site declares, and else asks the favicon service', async () => {
  const page = `<head><link rel="mask-icon" href="/m.svg"><link rel="icon" href="/s.png" sizes="16x16">
    <LINK sizes="192x192" rel='shortcut icon' href="big.png"></head>`;
  // The well-known icon paths answer 200 with HTML, so they must be rejected by content type.
  vi.stubGlobal('fetch', async (url: string) => {
    if (url === 'https://acme.com') return new Response(page);
    return new Response(null, {
      headers: { 'content-type': url.endsWith('/big.png') ? 'image/png' : 'text/html' },
    });
  });
  expect(await getHighQualityLogoUrl('https://mcp.acme.com')).toBe('https://acme.com/big.png');
  // The fallback keeps the full host and does not cut it to other.com.
  expect(await getHighQualityLogoUrl('https://mcp.other.com')).toMatch(
    /size=128&url=https:\/\/mcp\.other\.com$/,
  );
});
