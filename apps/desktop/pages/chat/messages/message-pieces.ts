import type { ContentBadge } from '@ostral/core/transcript/content-badge';

export interface MessagePiece {
  start: number;
  text: string;
  badge?: ContentBadge;
}

/**
 * Cuts a message at its badges. A context badge stands for a block that the application added: it is shown apart,
 * and its text is left out. A badge that does not lie over its own text is ignored.
 */
export function splitUserMessage(text: string, badges: readonly ContentBadge[]) {
  const standalone: ContentBadge[] = [];
  const pieces: MessagePiece[] = [];
  let cursor = 0;
  const addTextUpTo = (end: number) =>
    end > cursor && pieces.push({ start: cursor, text: text.slice(cursor, end) });

  for (const badge of badges.toSorted((a, b) => a.start - b.start)) {
    const { start, end, rawText } = badge;
    if (badge.type === 'context') standalone.push(badge);
    if (start < cursor || text.slice(start, end) !== rawText) continue;
    addTextUpTo(start);
    if (badge.type !== 'context') pieces.push({ start, text: rawText, badge });
    cursor = end;
  }
  addTextUpTo(text.length);
  return { standalone, pieces };
}
