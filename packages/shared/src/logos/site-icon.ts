/**
 * Searches one site for an icon, first by asking for fixed paths and then by reading the link tags
 * of its home page. Requests that fail or time out count as "nothing there", so the search moves
 * on instead of throwing. The order of these paths is the order of preference, since the first
 * that exists is returned.
 */
const HIGH_RES_FAVICON_PATHS = [
  '/favicon.svg',
  '/apple-touch-icon.png',
  '/favicon.png',
  '/android-chrome-512x512.png',
  '/fluidicon.png',
  '/icon.svg',
];
const REQUEST_TIMEOUT_MS = 5000;
const LARGE_ICON_WIDTH = 128;

interface FaviconCandidate {
  href: string;
  sizes: string | null;
}

export async function urlExists(url: string): Promise<boolean> {
  try {
    const response = await fetch(url, { method: 'HEAD', signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS) });
    // Many sites answer an unknown path with status 200 and an HTML page, so the content type has
    // to be checked too.
    return response.ok && (response.headers.get('content-type') ?? '').startsWith('image/');
  } catch {
    return false;
  }
}

async function fetchPage(url: string): Promise<string> {
  try {
    const response = await fetch(url, {
      headers: { 'User-Agent': 'Mozilla/5.0' },
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    });
    return response.ok ? await response.text() : '';
  } catch {
    return '';
  }
}

/**
 * Reads quoted values only. The leading whitespace in the pattern keeps a search for `href` from
 * matching inside `data-href`.
 */
function attribute(tag: string, name: string): string | null {
  return new RegExp(`\\s${name}=["']([^"']+)["']`, 'i').exec(tag)?.[1] ?? null;
}

function parseFaviconsFromHtml(html: string, origin: string): FaviconCandidate[] {
  const head = /<head[^>]*>(.*?)<\/head>/is.exec(html)?.[1] ?? '';
  return (head.match(/<link\s[^>]*>/gi) ?? []).flatMap((tag) => {
    // Matches whole words of `rel`: "shortcut icon" and "apple-touch-icon" pass, "mask-icon" does
    // not.
    const isIcon = /(?<!\S)(?:apple-touch-)?icon(?!\S)/i.test(attribute(tag, 'rel') ?? '');
    const href = attribute(tag, 'href');
    const url = isIcon && href ? URL.parse(href, origin) : null;
    // Relative addresses have been resolved against the origin by now; this drops `data:` icons
    // and the like.
    return url?.protocol.startsWith('http') ? [{ href: url.href, sizes: attribute(tag, 'sizes') }] : [];
  });
}

/**
 * Takes the first size listed: "192x192" gives 192, while "any" or no sizes at all gives 0.
 */
function widthOf({ sizes }: FaviconCandidate): number {
  return Number(sizes?.match(/(\d+)x\d/)?.[1] ?? 0);
}

function pickBestFavicon(candidates: FaviconCandidate[]): FaviconCandidate | undefined {
  const [largest] = candidates
    .filter((candidate) => widthOf(candidate) >= LARGE_ICON_WIDTH)
    .sort((a, b) => widthOf(b) - widthOf(a));
  // An SVG scales, so it wins whatever its declared size. Next comes the widest icon of at least
  // 128 pixels, then simply the first one declared.
  return candidates.find(({ href }) => href.endsWith('.svg')) ?? largest ?? candidates[0];
}

/** Looks for a large icon on a site: at the well-known paths, then among those that its home page declares. */
export async function findSiteIcon(domain: string): Promise<string | null> {
  const origin = `https://${domain}`;
  for (const path of HIGH_RES_FAVICON_PATHS) {
    if (await urlExists(origin + path)) return origin + path;
  }
  const declared = pickBestFavicon(parseFaviconsFromHtml(await fetchPage(origin), origin));
  return declared && (await urlExists(declared.href)) ? declared.href : null;
}
