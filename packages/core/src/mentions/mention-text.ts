/** Lower-case words of letters and digits, without accents, quotes or a leading "@". */
export function normalizeMentionText(text: string): string {
  return text
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/^@/, '')
    .toLowerCase()
    .replace(/['"]/g, '')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();
}

export function toMentionSlug(text: string): string {
  return normalizeMentionText(text).replaceAll(' ', '-');
}

/** Every spelling under which a menu's filter should find the texts. */
export function buildSearchParts(texts: readonly (string | undefined)[]): string[] {
  const parts = texts.flatMap((text = '') => {
    const trimmed = text.trim();
    const normalized = normalizeMentionText(trimmed);
    return [trimmed, trimmed.replace(/^@/, ''), normalized, normalized.replaceAll(' ', '')];
  });
  return [...new Set(parts.filter(Boolean))];
}
