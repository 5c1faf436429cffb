import { memoryDrafts } from '../memory-draft';
import { slugifyMemoryName } from '../memory-items';
import { createMemoryFile } from './memory-files';

/** For a window that is about to close: what a memory does not take becomes one of its own, so that both texts survive. */
export async function keepUnsavedMemories(): Promise<void> {
  for (const [key, draft] of [...memoryDrafts]) {
    await draft.flush();
    await draft
      .moveUnsaved(async (text) => {
        const [title = ''] = /[^/\\:]+?(?=(?:\.md)?$)/.exec(key) ?? [];
        const name = `Unsaved text of ${title}`;
        const kept = await createMemoryFile({ name, slug: slugifyMemoryName(name), description: null });
        kept.draft.edit(text);
        await kept.draft.afterSaving(async () => {});
      })
      .catch((error: unknown) => console.warn('[memory] Failed to keep what was typed:', error));
  }
}
