const ALLOWED_EXTERNAL_URL_PROTOCOLS = ['http:', 'https:', 'mailto:'];

/** The parsed URL when it may be handed to the system's opener, otherwise null. */
export function parseAllowedExternalUrl(url: string): URL | null {
  const parsed = URL.parse(url);
  return parsed && ALLOWED_EXTERNAL_URL_PROTOCOLS.includes(parsed.protocol) ? parsed : null;
}

export function assertAllowedExternalUrl(url: string): URL {
  const parsed = parseAllowedExternalUrl(url);
  if (!parsed) throw new Error('Only http, https, and mailto URLs are allowed');
  return parsed;
}
