import type { TranscriptRenderItem } from './render-item';

const ITEMS_PER_CHUNK = 10;
const CHUNKS_PER_SECTION = 16;

/** Neighbouring items that are drawn, and skipped by the browser's layout, together. */
export interface ItemChunk {
  number: number;
  items: TranscriptRenderItem[];
}

export function chunkItems(items: readonly TranscriptRenderItem[]): ItemChunk[] {
  return Array.from({ length: Math.ceil(items.length / ITEMS_PER_CHUNK) }, (_, number) => ({
    number,
    items: items.slice(number * ITEMS_PER_CHUNK, (number + 1) * ITEMS_PER_CHUNK),
  }));
}

/** A chunk's section follows from its number alone, so it stays there whatever is added before or after it. */
export function groupIntoSections(chunks: readonly ItemChunk[]): [section: number, chunks: ItemChunk[]][] {
  return [...Map.groupBy(chunks, ({ number }) => Math.floor(number / CHUNKS_PER_SECTION))];
}
