import type { SessionListItem } from '@ostral/core/sessions/session-list-item';
import { getAllSessionDrafts } from '@ostral/shared/config/drafts';
import { sessionLog } from '@ostral/shared/logging/logger';
import {
  planGeneratedSessionJanitor,
  type SessionRetentionRule,
} from '@ostral/shared/sessions/generated-session-retention';

const DEFAULT_BACKSTOP_INTERVAL_MS = 6 * 60 * 60 * 1000;

/** Asked anew at every sweep. */
type RetentionRuleProvider = () => readonly SessionRetentionRule[] | Promise<readonly SessionRetentionRule[]>;

/** The sessions of a workspace that drafted what the user has yet to send or dismiss. */
type DrafterFinder = (workspaceId: string) => Promise<readonly (string | null)[]>;

interface SweptSessions {
  getSessions(): SessionListItem[];
  hasEditedFiles(sessionId: string): Promise<boolean>;
  deleteSession(sessionId: string): Promise<void>;
}

/** Deletes the surplus of the sessions that automations and the heartbeat generate. */
export class SessionJanitor {
  private readonly providers = new Map<string, RetentionRuleProvider>();
  private findDrafters: DrafterFinder = async () => [];
  private backstop: NodeJS.Timeout | undefined;
  private sweepInFlight: Promise<void> | undefined;
  private sweepAgain = false;

  constructor(
    private readonly sessionManager: SweptSessions,
    /** The sessions that a window shows. */
    private readonly getOpenSessionIds: () => readonly (string | null)[] = () => [],
    private readonly backstopIntervalMs = DEFAULT_BACKSTOP_INTERVAL_MS,
  ) {}

  registerRuleProvider(name: string, provider: RetentionRuleProvider): () => void {
    this.providers.set(name, provider);
    return () => {
      if (this.providers.get(name) === provider) this.providers.delete(name);
    };
  }

  setDrafterFinder(findDrafters: DrafterFinder): void {
    this.findDrafters = findDrafters;
  }

  /** The sessions with a draft that the user has yet to send or dismiss. */
  async listDrafters(workspaceIds: Iterable<string>): Promise<readonly (string | null)[]> {
    return (await Promise.all([...workspaceIds].map(this.findDrafters))).flat();
  }

  start(): void {
    if (this.backstop) return;
    const sweep = () =>
      void this.kick().catch((error) => sessionLog.warn('SessionJanitor: backstop sweep failed', error));
    this.backstop = setInterval(sweep, this.backstopIntervalMs).unref();
    sweep();
  }

  stop(): void {
    clearInterval(this.backstop);
    this.backstop = undefined;
  }

  /** Sweeps now. Any number of kicks during a sweep cause one more after it. */
  kick(): Promise<void> {
    this.sweepAgain = true;
    this.sweepInFlight ??= this.sweepUntilQuiet().finally(() => {
      this.sweepInFlight = undefined;
      return this.sweepAgain ? this.kick() : undefined;
    });
    return this.sweepInFlight;
  }

  private async sweepUntilQuiet(): Promise<void> {
    while (this.sweepAgain) {
      this.sweepAgain = false;
      await this.sweep();
    }
  }

  private async collectRules(): Promise<SessionRetentionRule[]> {
    const rules: SessionRetentionRule[] = [];
    for (const [name, provider] of this.providers) {
      try {
        rules.push(...(await provider()));
      } catch (error) {
        sessionLog.warn(`SessionJanitor: rule provider "${name}" failed`, error);
      }
    }
    return rules.filter(({ keepLatest }) => keepLatest >= 0);
  }

  private async sweep(): Promise<void> {
    const rules = await this.collectRules();
    if (rules.length === 0) return;
    const plan = () => {
      // What the user reads, or has begun to write there, would go with the session.
      const drafts = getAllSessionDrafts();
      const open = this.getOpenSessionIds();
      const sessions = this.sessionManager
        .getSessions()
        .filter(({ id }) => !drafts.has(id) && !open.includes(id));
      return planGeneratedSessionJanitor({ sessions, rules }).deletions;
    };
    const planned = plan();
    // A draft is sent on behalf of the session that made it, which then waits for the reply.
    const workspaceIds = new Set(planned.map(({ bucket }) => bucket.workspaceId));
    const drafters = await this.listDrafters(workspaceIds);
    const deletions = planned.filter(({ sessionId }) => !drafters.includes(sessionId));
    if (deletions.length > 0)
      sessionLog.info(`SessionJanitor: deleting ${deletions.length} generated session(s)`);

    for (const { sessionId, bucket, rank, keepLatest } of deletions) {
      try {
        if (await this.sessionManager.hasEditedFiles(sessionId)) continue;
        // While the earlier deletions ran, this session may have been flagged, shared or started.
        if (!plan().some((deletion) => deletion.sessionId === sessionId)) continue;
        await this.sessionManager.deleteSession(sessionId);
        sessionLog.info(
          `SessionJanitor: deleted ${sessionId} (${bucket.key}, rank ${rank}, keep ${keepLatest})`,
        );
      } catch (error) {
        sessionLog.warn(`SessionJanitor: failed to delete ${sessionId}`, error);
      }
    }
  }
}
