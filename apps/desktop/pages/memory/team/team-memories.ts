import type { TeamMemoryInput } from '@ostral/core/account/team-memory';
import { rpc } from '../../bridge-client/requests';
import { MemoryConflict, type MemoryDraft, memoryDraftFor } from '../memory-draft';

/**
 * A write replaces the whole memory, so the other fields are read just before it: a colleague may have changed them.
 * Rejects with a `MemoryConflict` when the text is no longer `previous`.
 */
export async function updateTeamMemory(
  slug: string,
  changes: Partial<TeamMemoryInput>,
  previous?: string,
): Promise<void> {
  const { name, description, type, content } = await rpc('teamMemory.read', { slug, latest: true });
  if (previous !== undefined && (content ?? '') !== previous) throw new MemoryConflict();
  await rpc('teamMemory.write', { slug, name, description, type, content: content ?? '', ...changes });
}

export function teamDraft(workspaceId: string | null, slug: string): MemoryDraft {
  const read = async () => (await rpc('teamMemory.read', { slug })).content ?? '';
  return memoryDraftFor(`team:${workspaceId}:${slug}`, {
    read,
    async write(content, previous) {
      await updateTeamMemory(slug, { content }, previous);
      return read();
    },
  });
}
