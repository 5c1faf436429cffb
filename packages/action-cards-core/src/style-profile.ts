/** The platforms for which a writing style is kept. */
export const STYLE_PLATFORMS = [
  'gmail',
  'outlook',
  'slack',
  'twitter',
  'whatsapp',
  'telegram',
  'instagram',
  'imessage',
  'linkedin',
] as const;

export type StylePlatform = (typeof STYLE_PLATFORMS)[number];

export const STYLE_PROFILE_MAX_CHARS = 4096;

export function isStylePlatform(text: string): text is StylePlatform {
  return STYLE_PLATFORMS.some((platform) => platform === text);
}

/** Cuts a style to its limit without leaving half of a surrogate pair at the end. */
export function clampStyleProfileBody(text: string): string {
  if (text.length <= STYLE_PROFILE_MAX_CHARS) return text;
  return text.slice(0, STYLE_PROFILE_MAX_CHARS).replace(/[\uD800-\uDBFF]$/, '');
}
