import { STYLE_PLATFORMS, type StylePlatform } from './manifest';

export const STYLE_PROFILE_MAX_CHARS = 4096;

export function isStylePlatform(text: string): text is StylePlatform {
  return STYLE_PLATFORMS.some((platform) => platform === text);
}

/** Cuts a style to its limit without leaving half of a surrogate pair at the end. */
export function clampStyleProfileBody(text: string): string {
  if (text.length <= STYLE_PROFILE_MAX_CHARS) return text;
  return text.slice(0, STYLE_PROFILE_MAX_CHARS).replace(/[\uD800-\uDBFF]$/, '');
}
