import { isNestedItem, isThoughts, type TranscriptRenderItem } from './render-item';

const ITEMS_PER_CHUNK = 10;
/** In characters. What takes longer to draw counts as several items. */
const TEXT_PER_ITEM = 2000;
const CHUNKS_PER_SECTION = 16;

/** Neighbouring items that are drawn, and skipped by the browser's layout, together. */
export interface ItemChunk {
  number: number;
  items: TranscriptRenderItem[];
}

/**
 * Thoughts come in once a turn has ended, and the rows of sub-agents go. They are not counted, or the items after them
 * would move and start afresh.
 */
function countOf(item: TranscriptRenderItem): number {
  if (isThoughts(item) || isNestedItem(item)) return 0;
  const texts = 'blocks' in item ? item.blocks.filter((block) => block.type === 'text') : [];
  return texts.reduce((count, { text }) => count + text.length / TEXT_PER_ITEM, 1);
}

export function chunkItems(items: readonly TranscriptRenderItem[]): ItemChunk[] {
  const chunks: ItemChunk[] = [];
  let count = 0;
  for (const item of items) {
    const added = countOf(item);
    if (chunks.length === 0 || (count >= ITEMS_PER_CHUNK && added > 0)) {
      chunks.push({ number: chunks.length, items: [] });
      count = 0;
    }
    chunks.at(-1)?.items.push(item);
    count += added;
  }
  return chunks;
}

/** A chunk's section follows from its number alone, so it stays there whatever is added before or after it. */
export function groupIntoSections(chunks: readonly ItemChunk[]): [section: number, chunks: ItemChunk[]][] {
  return [...Map.groupBy(chunks, ({ number }) => Math.floor(number / CHUNKS_PER_SECTION))];
}
