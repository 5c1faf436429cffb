import type { TeamMemoryInput } from '@ostral/core/account/team-memory';
import { rpc } from '../../bridge-client/requests';
import type { NewMemory } from '../create-memory-popover';
import { MemoryConflict, type MemoryDraft, memoryDraftFor } from '../memory-draft';
import { numberIfTaken } from '../memory-items';

/** Answers the new memory's slug. */
export async function createTeamMemory(memory: NewMemory): Promise<string> {
  // Listed afresh: the write would replace a memory that a colleague has added since the last fetch.
  const { memories } = await rpc('teamMemory.list', { latest: true });
  const created = await rpc('teamMemory.write', {
    ...numberIfTaken(memory, memories),
    type: null,
    content: '',
  });
  return created.slug;
}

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
