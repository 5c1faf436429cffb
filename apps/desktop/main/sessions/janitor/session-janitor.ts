/*
 * Deletes surplus generated sessions in sweeps, which an interval timer or a call of kick() sets
 * off. A sweep gathers rules from the registered providers, lets the shared planner choose among
 * the sessions that are neither used nor open, and deletes its choice one by one. Two fields keep
 * sweeps from overlapping: the promise of the running sweep, which concurrent callers share, and a
 * flag that asks for another pass.
 */
import type { SessionListItem } from '@ostral/core/sessions/session-list-item';
import { sessionLog } from '@ostral/shared/logging/logger';
import {
  classifyGeneratedSession,
  planGeneratedSessionJanitor,
  type SessionRetentionRule,
} from '@ostral/shared/sessions/generated-session-retention';

const DEFAULT_BACKSTOP_INTERVAL_MS = 6 * 60 * 60 * 1000;

/** Asked anew at every sweep. */
type RetentionRuleProvider = () => readonly SessionRetentionRule[] | Promise<readonly SessionRetentionRule[]>;

interface SweptSessions {
  getSessions(): SessionListItem[];
  findUsedRuns(sessionIds: readonly string[]): Promise<readonly string[]>;
  deleteSession(sessionId: string): Promise<void>;
}

/**
 * Of the sessions that automations and the heartbeat generate, keeps the latest few, those that the user has used, and
 * those at work or open in a window.
 */
export class SessionJanitor {
  private readonly providers = new Map<string, RetentionRuleProvider>();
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
      // A later registration under the same name replaces the earlier one, whose returned function
      // must then leave the newer provider in place.
      if (this.providers.get(name) === provider) this.providers.delete(name);
    };
  }

  start(): void {
    if (this.backstop) return;
    const sweep = () =>
      void this.kick().catch((error) => sessionLog.warn('SessionJanitor: backstop sweep failed', error));
    // unref lets the process exit while the timer is pending.
    this.backstop = setInterval(sweep, this.backstopIntervalMs).unref();
    sweep();
  }

  /**
   * A sweep that is under way goes on to its end, and start() can be called again later.
   */
  stop(): void {
    clearInterval(this.backstop);
    this.backstop = undefined;
  }

  /** Sweeps now. Any number of kicks during a sweep cause one more after it. */
  kick(): Promise<void> {
    this.sweepAgain = true;
    // Clearing the field must come before the new kick, which would otherwise return the very
    // promise that waits for it. The check of the flag catches a kick that came after the loop had
    // ended or during a sweep that failed.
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
    // A negative keepLatest switches its rule off, while 0 remains valid. With no rule left, the
    // sweep ends before it plans anything.
    return rules.filter(({ keepLatest }) => keepLatest >= 0);
  }

  private async sweep(): Promise<void> {
    const rules = await this.collectRules();
    if (rules.length === 0) return;
    const { sessionManager } = this;
    const plan = (used: readonly string[]) => {
      // What the user reads would go with the session.
      const open = this.getOpenSessionIds();
      const sessions = sessionManager
        .getSessions()
        .filter(({ id }) => !used.includes(id) && !open.includes(id));
      return planGeneratedSessionJanitor({ sessions, rules }).deletions;
    };
    // Plans as if nothing were used: when even that yields no deletion, the lookup of used runs is
    // spared.
    if (plan([]).length === 0) return;
    const runs = sessionManager.getSessions().filter((session) => classifyGeneratedSession(session, rules));
    const used = await sessionManager.findUsedRuns(runs.map(({ id }) => id));
    // Used runs leave the ranking and take up no place in it: with keepLatest 1 and the newest run
    // used, the next newest is kept as well.
    const deletions = plan(used);
    if (deletions.length > 0)
      sessionLog.info(`SessionJanitor: deleting ${deletions.length} generated session(s)`);

    for (const { sessionId, bucket, rank, keepLatest } of deletions) {
      try {
        // While the earlier deletions ran, the user or the agent may have gone on here.
        const isUsed = (await sessionManager.findUsedRuns([sessionId])).length > 0;
        // plan() reads the sessions and the open windows afresh, so a session that was opened
        // meanwhile drops out.
        if (isUsed || !plan(used).some((deletion) => deletion.sessionId === sessionId)) continue;
        await sessionManager.deleteSession(sessionId);
        sessionLog.info(
          `SessionJanitor: deleted ${sessionId} (${bucket.key}, rank ${rank}, keep ${keepLatest})`,
        );
      } catch (error) {
        sessionLog.warn(`SessionJanitor: failed to delete ${sessionId}`, error);
      }
    }
  }
}
