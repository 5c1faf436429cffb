/** Names one of several accounts of an app: "gmail", then "gmail-2". */
export function toDisplaySlug(slug: string, accountIndex: number): string {
  return accountIndex === 0 ? slug : `${slug}-${accountIndex + 1}`;
}

/** Null for a slug that carries no account number. */
export function parseDisplaySlug(rawSlug: string): { slug: string; accountIndex: number } | null {
  const [, slug, digits] = /^(.+)-(\d+)$/.exec(rawSlug) ?? [];
  const accountNumber = Number(digits);
  if (!slug || !Number.isSafeInteger(accountNumber) || accountNumber < 1) return null;
  return { slug, accountIndex: accountNumber - 1 };
}

/** The app and the account that a display slug names. One without a number names the first account. */
export function readDisplaySlug(displaySlug: string): { slug: string; accountIndex: number } {
  return parseDisplaySlug(displaySlug) ?? { slug: displaySlug, accountIndex: 0 };
}

/** The app's own slug, without the account's number. */
export function baseSlugOf(displaySlug: string): string {
  return parseDisplaySlug(displaySlug)?.slug ?? displaySlug;
}
