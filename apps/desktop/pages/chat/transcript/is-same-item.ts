import { shallow } from 'zustand/shallow';
import type { TranscriptRenderItem } from './render-item';

/** Whether two projections made the same item. Entries and their blocks never change, so identity tells. */
export function isSameItem(before: TranscriptRenderItem, after: TranscriptRenderItem): boolean {
  if (before.kind === 'tool-group' && after.kind === 'tool-group') {
    return (
      before.rows.length === after.rows.length &&
      before.rows.every((row, index) => shallow(row, after.rows[index]))
    );
  }
  // The blocks of a run follow from its entry and its key, but for thoughts that were gathered from several entries.
  const sizeOf = (item: TranscriptRenderItem) => ('blocks' in item ? item.blocks.length : 0);
  return shallow({ ...before, blocks: sizeOf(before) }, { ...after, blocks: sizeOf(after) });
}
