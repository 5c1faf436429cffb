import { useState } from 'react';
import { reportActionFailure } from '../telemetry/report-action-failure';
import type { MemoryItem } from './memory-items';

const FAILURES = {
  rename: 'Failed to rename',
  icon: 'Failed to update icon',
  description: 'Failed to update description',
  delete: 'Failed to delete memory',
};

/** Follows each change of a memory with a reload of its list. One that fails is reported, and answers false. */
export function useMemoryChanges(reload: () => Promise<void>) {
  const [renaming, setRenaming] = useState<Pick<MemoryItem, 'id' | 'name'>>();

  async function change(kind: keyof typeof FAILURES, request: Promise<unknown>): Promise<boolean> {
    const isChanged = await request.then(
      () => true,
      (error: unknown) => {
        reportActionFailure(FAILURES[kind], `memory_${kind}_failed`, error);
        return false;
      },
    );
    await reload();
    return isChanged;
  }

  return {
    change,
    async rename(id: string, name: string, request: Promise<unknown>): Promise<boolean> {
      setRenaming({ id, name });
      const isRenamed = await change('rename', request);
      setRenaming(undefined);
      return isRenamed;
    },
    /** A new name shows at once, while it is still being stored. */
    withNewName: <Item extends MemoryItem>(item: Item): Item =>
      item.id === renaming?.id ? { ...item, ...renaming } : item,
  };
}
