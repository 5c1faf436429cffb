/*
 * Keeps a map from platform to writing style text for each workspace and refreshes it from the
 * backend. `start` runs a pass at once, and every pass that was not stopped sets the timer for the
 * next when it ends. Within a pass a workspace's seed profiles are posted before its styles are
 * fetched, so the fetch can already contain them. A failed request is logged and leaves the
 * earlier copy in place. `stylesFor` reads memory only and answers an empty list until a fetch has
 * succeeded.
 */
import { sessionLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { type ApiClient, createApiClient } from '../backend/api-client';
import type { BackendFetch } from '../backend/backend-fetch';
import { readSeedProfiles, type SeedProfile } from './seed-profiles';

const PASS_INTERVAL_MS = 6 * 60 * 60_000;

const stylesReply = z.object({
  styles: z.array(z.object({ platform: z.string(), writingStyle: z.string() })),
});

interface WritingStyleEntry {
  /** Whether the styles of earlier releases have all reached the backend. */
  seeded: boolean;
  styles: Map<string, string>;
}

/** A copy in memory of every workspace's writing styles, for the system prompt. */
export class WritingStyleSync {
  private readonly api: ApiClient;
  private readonly entries = new Map<string, WritingStyleEntry>();
  private timer: NodeJS.Timeout | undefined;
  private active = false;
  /** Advances at `stop`, which ends a running pass at its next workspace. */
  private generation = 0;

  constructor(
    backendFetch: BackendFetch,
    private readonly getWorkspaceIds: () => string[],
  ) {
    this.api = createApiClient(backendFetch);
  }

  /** Resolves after the first pass. */
  async start(): Promise<void> {
    if (this.active) return;
    this.active = true;
    await this.runPass();
  }

  stop(): void {
    this.active = false;
    this.generation += 1;
    clearTimeout(this.timer);
    // This drops the `seeded` flags too, so the next `start` posts the seed profiles again.
    this.entries.clear();
  }

  stylesFor(workspaceId: string): { platform: string; content: string }[] {
    return [...(this.entries.get(workspaceId)?.styles ?? [])]
      .map(([platform, content]) => ({ platform, content }))
      .sort((a, b) => a.platform.localeCompare(b.platform));
  }

  async sync(): Promise<void> {
    const { generation } = this;
    for (const workspaceId of this.getWorkspaceIds()) {
      if (generation !== this.generation) return;
      const entry = this.entries.get(workspaceId) ?? { seeded: false, styles: new Map() };
      this.entries.set(workspaceId, entry);
      // Once true, seeding is skipped. If one of three profiles fails, the flag stays false and
      // the next pass posts all three again.
      entry.seeded ||= await this.seedAll(workspaceId);
      // A failed fetch gives undefined and keeps the old styles, whereas a successful but empty
      // reply is an empty map and replaces them.
      entry.styles = (await this.fetchStyles(workspaceId)) ?? entry.styles;
    }
  }

  private async runPass(): Promise<void> {
    const { generation } = this;
    await this.sync().catch((error) => sessionLog.warn('[writing-style-sync] sync failed', error));
    // A pass that outlives `stop` must not set a timer, or a later `start` would leave two chains
    // of passes running.
    if (generation === this.generation)
      this.timer = setTimeout(() => this.runPass(), PASS_INTERVAL_MS).unref();
  }

  private async seedAll(workspaceId: string): Promise<boolean> {
    // The await stands before `&& allLanded` so that one failure does not keep the remaining
    // profiles from being posted.
    let allLanded = true;
    for (const profile of readSeedProfiles())
      allLanded = (await this.seed(workspaceId, profile)) && allLanded;
    return allLanded;
  }

  private async seed(workspaceId: string, { platform, body }: SeedProfile): Promise<boolean> {
    try {
      const reply = await this.api.post('/api/v1/writing-style/seed', z.unknown(), {
        body: { workspaceId, platform, body },
      });
      if (!reply.ok) sessionLog.warn(`[writing-style-sync] seed ${platform} rejected: ${reply.error.code}`);
      return reply.ok;
    } catch (error) {
      sessionLog.warn(`[writing-style-sync] seed ${platform} failed`, error);
      return false;
    }
  }

  private async fetchStyles(workspaceId: string): Promise<Map<string, string> | undefined> {
    try {
      const reply = await this.api.get('/api/v1/writing-style/all', stylesReply, { query: { workspaceId } });
      if (reply.ok) return new Map(reply.data.styles.map((style) => [style.platform, style.writingStyle]));
      sessionLog.warn(`[writing-style-sync] fetch failed: ${reply.error.code}`);
    } catch (error) {
      sessionLog.warn('[writing-style-sync] fetch failed', error);
    }
    return undefined;
  }
}
