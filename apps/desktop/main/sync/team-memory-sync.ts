import type { BackendEnvelope } from '@ostral/core/account/backend-envelope';
import type { TeamMemory, TeamMemoryInput } from '@ostral/core/account/team-memory';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { sessionLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { type ApiClient, createApiClient } from '../backend/api-client';
import { INVALID_RESPONSE_CODE } from '../backend/backend-envelope';
import type { BackendFetch } from '../backend/backend-fetch';
import { RETRY, Refusal } from '../ipc/refusal';

const BASE_POLL_MS = 5 * 60_000;
const MAX_POLL_MS = 30 * 60_000;
const SYNC_THROTTLE_MS = 30_000;

const MEMORIES_PATH = '/api/v1/orgs/{orgId}/memories';
const MEMORY_PATH = `${MEMORIES_PATH}/{slug}`;

const teamMemory = z.looseObject({
  slug: z.string(),
  name: z.string(),
  description: z.string().nullable().default(null),
  type: z.string().nullable().default(null),
  content: z.string().nullable(),
  createdAt: z.string(),
});

type Outcome<Data> = { ok: true; data: Data } | { ok: false; error: string };

/** All that is known of one organisation. A reply that arrives after `stop` finds its binding discarded. */
interface Binding {
  orgId: string;
  cache: Map<string, TeamMemory>;
  /** "refused": the backend turned down the first fetch, so this organisation has no team memory. */
  state: 'pending' | 'enabled' | 'refused';
  /** The newest version seen. Only the backend's clock is trusted with it. */
  cursor?: string;
  lastSyncAt?: number;
  /** How many changes were made from here. */
  ownChanges: number;
  pollTimer?: NodeJS.Timeout;
}

/** Applies one version to the cache, and tells whether readers would notice. */
function merge(cache: Binding['cache'], version: TeamMemory): boolean {
  if (version.content === null) return cache.delete(version.slug);
  const cached = cache.get(version.slug);
  if (
    cached?.content === version.content &&
    cached.name === version.name &&
    cached.description === version.description
  )
    return false;
  cache.set(version.slug, version);
  return true;
}

/** The organisation's shared memories, cached in memory and kept current by incremental fetches. */
export class TeamMemorySync {
  private readonly api: ApiClient;
  private binding: Binding | undefined;

  constructor(
    backendFetch: BackendFetch,
    private readonly onChange: () => void,
  ) {
    this.api = createApiClient(backendFetch);
  }

  /** True once a fetch has succeeded for the current organisation. */
  get enabled(): boolean {
    return this.binding?.state === 'enabled';
  }

  /** Resolves after the first fetch. A backend that cannot be reached yet is tried again. */
  async start(orgId: string): Promise<void> {
    this.stop();
    const binding: Binding = { orgId, cache: new Map(), state: 'pending', ownChanges: 0 };
    this.binding = binding;
    await this.sync();
    this.schedulePoll(binding, BASE_POLL_MS);
  }

  stop(): void {
    clearTimeout(this.binding?.pollTimer);
    this.binding = undefined;
  }

  list(): TeamMemory[] {
    return [...(this.binding?.cache.values() ?? [])];
  }

  read(slug: string): TeamMemory | null {
    return this.binding?.cache.get(slug) ?? null;
  }

  /** For a change that is based on what is stored: a colleague may have changed that since the last fetch. */
  async refresh(): Promise<void> {
    if (this.binding) this.binding.lastSyncAt = undefined;
    if (!(await this.sync()))
      throw new Refusal(
        'provider_unavailable',
        'The latest version could not be read. Check your connection and try again.',
        RETRY,
      );
  }

  /** False only when a fetch was made and failed. Never rejects. */
  async sync(): Promise<boolean> {
    const { binding } = this;
    if (!binding || binding.state === 'refused') return true;
    if (binding.lastSyncAt !== undefined && Date.now() - binding.lastSyncAt < SYNC_THROTTLE_MS) return true;
    binding.lastSyncAt = Date.now();
    try {
      return await this.fetchChanges(binding);
    } catch (error) {
      sessionLog.warn('Team memory sync failed', error);
      return false;
    }
  }

  write(slug: string, input: TeamMemoryInput): Promise<Outcome<TeamMemory>> {
    return this.change('Team memory write failed', async ({ orgId, cache }) => {
      const reply = await this.api.put(MEMORY_PATH, teamMemory, { params: { orgId, slug }, body: input });
      if (reply.ok) cache.set(slug, reply.data);
      return reply;
    });
  }

  delete(slug: string): Promise<Outcome<unknown>> {
    return this.change('Team memory delete failed', async ({ orgId, cache }) => {
      const reply = await this.api.delete(MEMORY_PATH, z.unknown(), { params: { orgId, slug } });
      if (reply.ok) cache.delete(slug);
      return reply;
    });
  }

  private async change<Data>(
    fallbackError: string,
    send: (binding: Binding) => Promise<BackendEnvelope<Data>>,
  ): Promise<Outcome<Data>> {
    const { binding } = this;
    if (!binding) return { ok: false, error: 'TeamMemorySync not started' };
    try {
      const reply = await send(binding);
      if (!reply.ok) return { ok: false, error: `${reply.error.code}: ${reply.error.message}` };
      binding.ownChanges += 1;
      this.onChange();
      return reply;
    } catch (error) {
      return { ok: false, error: toErrorMessage(error) || fallbackError };
    }
  }

  private async fetchChanges(binding: Binding): Promise<boolean> {
    const { ownChanges } = binding;
    const reply = await this.api.get(MEMORIES_PATH, teamMemory.array(), {
      params: { orgId: binding.orgId },
      query: { since: binding.cursor },
    });
    if (!reply.ok) {
      sessionLog.warn(`Team memory sync failed: ${reply.error.code}`);
      // A reply that is no envelope comes from a gateway, not from the backend.
      if (binding.state === 'pending' && reply.error.code !== INVALID_RESPONSE_CODE)
        binding.state = 'refused';
      return false;
    }
    // The reply may be older than what was saved while it was on its way.
    if (ownChanges !== binding.ownChanges) return this.fetchChanges(binding);
    let changed = binding.state !== 'enabled';
    binding.state = 'enabled';
    for (const version of reply.data) {
      changed = merge(binding.cache, version) || changed;
      if (version.createdAt > (binding.cursor ?? '')) binding.cursor = version.createdAt;
    }
    if (changed && binding === this.binding) this.onChange();
    return true;
  }

  private schedulePoll(binding: Binding, delay: number): void {
    if (binding !== this.binding || binding.state === 'refused') return;
    binding.pollTimer = setTimeout(async () => {
      const succeeded = await this.sync();
      this.schedulePoll(binding, succeeded ? BASE_POLL_MS : Math.min(delay * 2, MAX_POLL_MS));
    }, delay).unref();
  }
}
