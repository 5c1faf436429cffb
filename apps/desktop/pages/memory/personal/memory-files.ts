import { ipcDataOrThrow, rpc, rpcResponse } from '../../bridge-client/requests';
import { useSidebarMemoryFiles } from '../../sidebar/pins/memory-files';
import type { NewMemory } from '../create-memory-popover';
import { MemoryConflict, type MemoryDraft, memoryDraftFor } from '../memory-draft';
import { numberIfTaken } from '../memory-items';

/** Brings the list that this page shares with the sidebar up to date. */
export async function listMemoryFiles(): Promise<true> {
  const { files } = await rpc('memory.list');
  useSidebarMemoryFiles.setState({ files });
  return true;
}

export function fileDraft(path: string): MemoryDraft {
  return memoryDraftFor(path, {
    read: async () => (await rpc('memory.read', { path })).content,
    async write(content, previous) {
      const answer = await rpcResponse('memory.write', { path, content, previous });
      if (!answer.ok && answer.error.category === 'conflict') throw new MemoryConflict();
      const { content: stored } = ipcDataOrThrow(answer);
      // The search reads the texts in the list.
      listMemoryFiles().catch(() => undefined);
      return stored;
    },
  });
}

export async function createMemoryFile(memory: NewMemory): Promise<{ filename: string; draft: MemoryDraft }> {
  // Listed afresh: the write would replace a file that the agent has added since the page opened.
  const { dirPath, files } = await rpc('memory.list');
  const { slug, name } = numberIfTaken(
    memory,
    files.map((file) => ({ slug: file.defaultName, name: file.name })),
  );
  const filename = `${slug}.md`;
  const path = `${dirPath}${dirPath.startsWith('/') ? '/' : '\\'}${filename}`;
  await rpc('memory.write', { path, content: `---\nname: ${JSON.stringify(name)}\n---\n\n` });
  return { filename, draft: fileDraft(path) };
}
