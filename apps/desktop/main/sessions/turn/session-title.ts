import type { ContentBadge } from '@ostral/core/transcript/content-badge';

const INITIAL_TITLE_MAX_LENGTH = 50;
const FORK_TITLE_TEXT_MAX_LENGTH = 66;
const PLACEHOLDER_TITLES = ['', 'New chat', 'Session'];

/** Cuts to a number of UTF-16 units without leaving half of a character. */
function cut(text: string, length: number): string {
  return text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');
}

const NOT_FOR_TITLES = [
  /<edit_request>.*?<\/edit_request>/gs,
  /<[^>]+>/g,
  /\[skill:(?:[\w .-]+:)?[\w-]+\]/g,
  /\[source:[\w-]+\]/g,
  /\[file:[^\]]+\]/g,
  /\[folder:[^\]]+\]/g,
];

/** Removes markup and mention tokens, and leaves one line. */
export function sanitizeForTitle(content: string): string {
  return NOT_FOR_TITLES.reduce((text, pattern) => text.replace(pattern, ''), content)
    .replace(/\s+/g, ' ')
    .trim();
}

function substituteBadgeLabelForTitle(content: string, { rawText, label }: ContentBadge): string {
  // The spaces keep the label apart from its neighbours; sanitising removes those that are not needed.
  return rawText && label.trim() ? content.replace(rawText, () => ` ${label} `) : content;
}

export function buildInitialSessionTitle(runtimeText: string, userBadges: readonly ContentBadge[]): string {
  const text = sanitizeForTitle(userBadges.reduce(substituteBadgeLabelForTitle, runtimeText));
  return text.length > INITIAL_TITLE_MAX_LENGTH ? `${cut(text, INITIAL_TITLE_MAX_LENGTH)}…` : text;
}

export function buildForkSessionTitle(source: { name?: string; preview?: string }): string {
  const text = sanitizeForTitle(source.name ?? source.preview ?? '');
  return `Fork: ${PLACEHOLDER_TITLES.includes(text) ? 'Conversation' : cut(text, FORK_TITLE_TEXT_MAX_LENGTH).trimEnd()}`;
}
