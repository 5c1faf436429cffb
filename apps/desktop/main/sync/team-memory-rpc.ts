/*
 * Exposes the team memory client as four calls that check their parameters, delegate to the client
 * and wrap the result in an envelope. The client is optional: listing then reports the feature as
 * off, while the other calls fail. Reads come from the client's held copy unless the caller asks
 * for the latest, which refreshes it first.
 */
import { fail, ok } from '@ostral/contract/envelope';
import type { TeamMemoryRpc } from '@ostral/contract/rpc/team-memory';
import { z } from 'zod';
import type { Handlers } from '../ipc/handlers';
import type { TeamMemorySync } from './team-memory-sync';

const latest = z.boolean().optional();
const listParams = z.object({ latest });
const slugParams = z.object({ slug: z.string().min(1) });
const readParams = slugParams.extend({ latest });
/**
 * An omitted description or type becomes null, so the client gets both keys on each write.
 */
const writeParams = slugParams.extend({
  name: z.string().min(1).max(256),
  description: z.string().nullable().default(null),
  type: z.string().nullable().default(null),
  content: z.string(),
});

const NOT_INITIALIZED = fail('internal', 'Team memory sync not initialized');

export function createTeamMemoryRpcs({
  teamMemorySync: sync,
}: {
  teamMemorySync?: TeamMemorySync;
}): Handlers<TeamMemoryRpc> {
  return {
    'teamMemory.list': async (params) => {
      // A refresh that rejects makes the whole call reject, so an old list is not returned as the
      // latest.
      if (listParams.parse(params).latest) await sync?.refresh();
      return ok({ enabled: sync?.enabled ?? false, memories: sync?.list() ?? [] });
    },

    'teamMemory.read': async (params) => {
      const { slug, latest } = readParams.parse(params);
      if (!sync) return NOT_INITIALIZED;
      if (latest) await sync.refresh();
      const memory = sync.read(slug);
      return memory ? ok(memory) : fail('resource_not_found', `Team memory not found: ${slug}`);
    },

    'teamMemory.write': async (params) => {
      // Parsing comes before the check for a client, so bad parameters throw in either case.
      const { slug, ...input } = writeParams.parse(params);
      if (!sync) return NOT_INITIALIZED;
      const result = await sync.write(slug, input);
      return result.ok ? ok(result.data) : fail('internal', result.error);
    },

    'teamMemory.delete': async (params) => {
      const { slug } = slugParams.parse(params);
      if (!sync) return NOT_INITIALIZED;
      const result = await sync.delete(slug);
      return result.ok ? ok({}) : fail('internal', result.error);
    },
  };
}
