/** What a folder of a skill or of a connected source may be called. */
export const SLUG_PATTERN = /^[a-z0-9-]+$/;

/** Lower-case letters and digits with hyphens inside: the shape of preview ids and of shared skills' slugs. */
export const STRICT_SLUG_PATTERN = /^[a-z0-9](?:[a-z0-9-]*[a-z0-9])?$/;

export const INVALID_SLUG_MESSAGE = 'Slug must be lowercase alphanumeric with hyphens';
