import { stripTrailingSlashes } from '../links/strip-trailing-slashes';

/** Two base URLs denote the same endpoint exactly when their normalised forms are equal. */
export function normalizeEndpoint(baseUrl?: string | null): string | null {
  const text = baseUrl?.trim();
  if (!text) return null;
  if (!URL.canParse(text)) return stripTrailingSlashes(text);
  const url = new URL(text);
  url.hash = '';
  url.search = '';
  return stripTrailingSlashes(url.href);
}

/** Where a connection without a base URL leads. */
export const ANTHROPIC_API_URL = 'https://api.anthropic.com';
