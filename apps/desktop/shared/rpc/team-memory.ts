/*
 * Types the calls on team memories, which are picked out by slug. A read and a write both answer
 * with a whole `TeamMemory`, while a delete answers with an empty object.
 */
import type { TeamMemory } from '@ostral/core/account/team-memory';

export interface TeamMemoryRpc {
  /** `latest` asks the backend first, and fails when it cannot. */
  'teamMemory.list': { params: { latest?: boolean }; result: { enabled: boolean; memories: TeamMemory[] } };
  'teamMemory.read': { params: { slug: string; latest?: boolean }; result: TeamMemory };
  'teamMemory.write': {
    params: {
      slug: string;
      name: string;
      description?: string | null;
      type?: string | null;
      content: string;
    };
    result: TeamMemory;
  };
  'teamMemory.delete': { params: { slug: string }; result: Record<string, never> };
}
