import { ipcDataOrThrow, rpc, rpcResponse } from '../../bridge-client/requests';
import { useSidebarMemoryFiles } from '../../sidebar/pins/memory-files';
import type { NewMemory } from '../create-memory-popover';
import { MemoryConflict, type MemoryDraft, memoryDraftFor } from '../memory-draft';

/** Also brings the sidebar's count and pins up to date. */
export async function listMemoryFiles() {
  const { files } = await rpc('memory.list');
  useSidebarMemoryFiles.setState({ files });
  return files.map((file) => ({ ...file, id: file.filename }));
}

export function fileDraft(path: string): MemoryDraft {
  return memoryDraftFor(path, {
    read: async () => (await rpc('memory.read', { path })).content,
    async write(content, previous) {
      const answer = await rpcResponse('memory.write', { path, content, previous });
      if (!answer.ok && answer.error.category === 'conflict') throw new MemoryConflict();
      return ipcDataOrThrow(answer).content;
    },
  });
}

/** Answers the new file's name. */
export async function createMemoryFile({ slug, name }: NewMemory): Promise<string> {
  const filename = `${slug}.md`;
  // Listed afresh: the write would replace a file that the agent has added since the page opened.
  const { dirPath, files } = await rpc('memory.list');
  if (files.some((file) => file.filename.toLowerCase() === filename))
    throw new Error('A memory with this name already exists.');
  const separator = dirPath.startsWith('/') ? '/' : '\\';
  await rpc('memory.write', {
    path: `${dirPath}${separator}${filename}`,
    content: `---\nname: ${JSON.stringify(name)}\n---\n\n`,
  });
  return filename;
}
