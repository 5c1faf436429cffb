import { slugify } from '../text/slugify';

export function generateSlug(name: string): string {
  return slugify(name);
}

export function isValidSlug(slug: string): boolean {
  return /^[a-z0-9]([a-z0-9-]*[a-z0-9])?$/.test(slug);
}

/** Further copies of a template are numbered: "minimax-2" is a copy of "minimax". */
export function getLlmConnectionTemplateSlug(slug: string): string {
  return slug.replace(/-\d+$/, '');
}

/** The session's own connection, else the default one, else the first. */
export function resolveEffectiveConnectionSlug(
  sessionConnection: string | null | undefined,
  connections: readonly { slug: string; isDefault?: boolean }[],
): string | undefined {
  return (
    sessionConnection || (connections.find((connection) => connection.isDefault) ?? connections[0])?.slug
  );
}

export function isSessionConnectionUnavailable(
  sessionConnection: string | null | undefined,
  connections: readonly { slug: string }[],
): boolean {
  return Boolean(sessionConnection) && !connections.some(({ slug }) => slug === sessionConnection);
}
