/**
 * Removes the whole run of slashes at the end, so "a//" becomes "a".
 */
export function stripTrailingSlashes(url: string): string {
  return url.replace(/\/+$/, '');
}
