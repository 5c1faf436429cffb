/*
 * Finds the places where a text names a connected app and turns them into badges with offsets into
 * that text. Each alias is tried at each "@", and a hit is kept only if it stands free of other
 * words and overlaps no badge found before it. The order in which aliases are tried therefore
 * decides who gets a contested range, and the final sort puts the badges back in text order.
 */
import { isEmoji, isIconUrl } from '../icons/icon-values';
import type { ContentBadge } from '../transcript/content-badge';
import type { AppMentionItem } from './app-mention-items';

const START_BOUNDARY = /[\s([{"']/;
const END_BOUNDARY = /[\s.,!?;:)\]}{"']/;

type TextRange = Pick<ContentBadge, 'start' | 'end'>;

/**
 * The end is exclusive, so ranges that only touch, such as 0 to 5 and 5 to 9, do not overlap.
 */
export function rangesOverlap(a: TextRange, b: TextRange): boolean {
  return a.start < b.end && b.start < a.end;
}

function toMentionIconUrl(icon: string | null | undefined): string | undefined {
  const value = icon?.trim() ?? '';
  if (value.startsWith('data:image/') || isIconUrl(value)) return value;
  if (!isEmoji(value)) return undefined;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24"><text x="50%" y="50%" dominant-baseline="central" text-anchor="middle" font-size="16">${value}</text></svg>`;
  // Without the encoding, the quotes, angle brackets and emoji of the SVG could not stand in a
  // URL.
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
}

export function toAppMentionBadge(item: AppMentionItem, start: number, rawText = item.alias): ContentBadge {
  const iconDataUrl = toMentionIconUrl(item.integration.icon);
  return {
    type: 'source',
    label: item.label,
    rawText,
    start,
    end: start + rawText.length,
    ...(iconDataUrl && { iconDataUrl }),
  };
}

/** The apps that a text names by alias, in any letter case. A longer alias wins over one inside it. */
export function findAppMentions(text: string, items: readonly AppMentionItem[]): ContentBadge[] {
  const aliases = items
    .flatMap((item) => item.matchAliases.map((alias) => ({ item, alias })))
    .sort((a, b) => b.alias.length - a.alias.length);
  const badges: ContentBadge[] = [];
  for (const { item, alias } of aliases) {
    // Offsets come from the text itself: lower-casing changes the length of some letters.
    for (let start = text.indexOf('@'); start >= 0; start = text.indexOf('@', start + 1)) {
      const end = start + alias.length;
      const written = text.slice(start, end);
      const isMention =
        written.toLowerCase() === alias.toLowerCase() &&
        START_BOUNDARY.test(text[start - 1] ?? ' ') &&
        END_BOUNDARY.test(text[end] ?? ' ') &&
        !badges.some((badge) => rangesOverlap(badge, { start, end }));
      if (isMention) badges.push(toAppMentionBadge(item, start, written));
    }
  }
  return badges.sort((a, b) => a.start - b.start);
}
