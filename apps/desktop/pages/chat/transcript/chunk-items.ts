import { isThoughts, type TranscriptRenderItem } from './render-item';

const ITEMS_PER_CHUNK = 10;
const CHUNKS_PER_SECTION = 16;

/** Neighbouring items that are drawn, and skipped by the browser's layout, together. */
export interface ItemChunk {
  number: number;
  items: TranscriptRenderItem[];
}

/** Thoughts come in once a turn has ended. They are not counted, or the items after them would move and start afresh. */
export function chunkItems(items: readonly TranscriptRenderItem[]): ItemChunk[] {
  let count = 0;
  const chunks = Map.groupBy(items, (item) => {
    if (!isThoughts(item)) count += 1;
    return Math.floor(Math.max(0, count - 1) / ITEMS_PER_CHUNK);
  });
  return [...chunks].map(([number, members]) => ({ number, items: members }));
}

/** A chunk's section follows from its number alone, so it stays there whatever is added before or after it. */
export function groupIntoSections(chunks: readonly ItemChunk[]): [section: number, chunks: ItemChunk[]][] {
  return [...Map.groupBy(chunks, ({ number }) => Math.floor(number / CHUNKS_PER_SECTION))];
}
