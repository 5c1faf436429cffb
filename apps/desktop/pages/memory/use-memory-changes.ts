import { useState } from 'react';
import { reportActionFailure } from '../telemetry/report-action-failure';
import type { MemoryItem } from './memory-items';

const FAILURES = {
  rename: 'Failed to rename',
  icon: 'Failed to update icon',
  description: 'Failed to update description',
  delete: 'Failed to delete memory',
};

/** Follows each change of a memory with a reload of its list, and reports one that fails. */
export function useMemoryChanges(reload: () => Promise<void>) {
  const [renaming, setRenaming] = useState<Pick<MemoryItem, 'id' | 'name'>>();

  async function change(kind: keyof typeof FAILURES, request: Promise<unknown>): Promise<void> {
    await request.catch((error: unknown) =>
      reportActionFailure(FAILURES[kind], `memory_${kind}_failed`, error),
    );
    await reload();
  }

  return {
    change,
    async rename(id: string, name: string, request: Promise<unknown>): Promise<void> {
      setRenaming({ id, name });
      await change('rename', request);
      setRenaming(undefined);
    },
    /** A new name shows at once, while it is still being stored. */
    withNewName: <Item extends MemoryItem>(item: Item): Item =>
      item.id === renaming?.id ? { ...item, ...renaming } : item,
  };
}
