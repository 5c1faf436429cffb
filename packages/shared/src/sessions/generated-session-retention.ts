import type { SessionFields } from '@ostral/core/sessions/session-fields';
import { isAgentActive } from '@ostral/core/transcript/agent-state';

export type SessionRetentionRule =
  | { source: 'automation'; workspaceId: string; automationId: string; keepLatest: number }
  | { source: 'heartbeat'; label: string; keepLatest: number };

type RetainedSession = SessionFields & {
  id: string;
  workspaceId: string;
  runtime?: { sessionState?: string; backgroundTasks?: readonly unknown[] };
};

export interface GeneratedSessionBucket {
  key: string;
  source: SessionRetentionRule['source'];
  workspaceId: string;
  automationId?: string;
}

interface ClassifiedSession {
  session: RetainedSession;
  rule: SessionRetentionRule;
  bucket: GeneratedSessionBucket;
}

export interface GeneratedSessionJanitorPlan {
  deletions: {
    sessionId: string;
    bucket: GeneratedSessionBucket;
    reason: 'retention_overflow';
    keepLatest: number;
    /** Position among the bucket's unprotected sessions, with or without an answer, the newest being 1. */
    rank: number;
  }[];
}

export function classifyGeneratedSession(
  session: RetainedSession,
  rules: readonly SessionRetentionRule[],
): ClassifiedSession | undefined {
  const { workspaceId } = session;
  const automationId = session.triggeredBy?.automationId;
  if (automationId) {
    const rule = rules.find(
      (it) =>
        it.source === 'automation' && it.workspaceId === workspaceId && it.automationId === automationId,
    );
    const key = `${workspaceId}:automation:${automationId}`;
    return rule && { session, rule, bucket: { key, source: 'automation', workspaceId, automationId } };
  }
  const rule = rules.find(
    (it) => it.source === 'heartbeat' && session.hidden === true && it.label === session.label,
  );
  return (
    rule && { session, rule, bucket: { key: `${workspaceId}:heartbeat`, source: 'heartbeat', workspaceId } }
  );
}

/** The wake at the end of a wait comes only while the application is open, and the user has to see what it led to. */
const AFTER_WAIT_MS = 30 * 24 * 60 * 60 * 1000;

const beganAt = ({ createdAt, lastMessageAt, lastUsedAt }: RetainedSession) =>
  createdAt ?? lastMessageAt ?? lastUsedAt ?? 0;

const lastActiveAt = (session: RetainedSession) => Math.max(beganAt(session), session.lastMessageAt ?? 0);

/** Sessions that are at work, flagged or shared, or wait for a reply, are neither counted nor deleted. */
export function isGeneratedSessionProtected(session: RetainedSession): boolean {
  const { sessionState = 'idle', backgroundTasks = [] } = session.runtime ?? {};
  const isActive = isAgentActive(sessionState) || backgroundTasks.length > 0;
  const now = Date.now();
  const awaitsReply = now < (session.replyAwaitedUntil ?? 0) + AFTER_WAIT_MS;
  // One from a clock that was ahead for a while would pass for the newest, and cost every later one its place.
  const isFromAhead = lastActiveAt(session) > now;
  const isShared = Boolean(session.sharedUrl || session.sharedId);
  return isActive || awaitsReply || isFromAhead || isShared || session.isFlagged === true;
}

export function planGeneratedSessionJanitor(input: {
  sessions: readonly RetainedSession[];
  rules: readonly SessionRetentionRule[];
}): GeneratedSessionJanitorPlan {
  const managed = input.sessions.flatMap((session) => classifyGeneratedSession(session, input.rules) ?? []);
  const deletions: GeneratedSessionJanitorPlan['deletions'] = [];
  // Runs that gave no answer are counted by themselves, or a row of failures would push out the last good results.
  const groups = Map.groupBy(
    managed,
    ({ bucket, session }) => `${bucket.key}:${Boolean(session.description)}`,
  );
  for (const members of groups.values()) {
    const [first] = members;
    if (!first) continue;
    const { keepLatest } = first.rule;
    const unprotected = members
      .map(({ session }) => session)
      .filter((session) => !isGeneratedSessionProtected(session));
    const newestBy = (timeOf: typeof beganAt) =>
      unprotected.toSorted((a, b) => timeOf(b) - timeOf(a) || b.id.localeCompare(a.id));
    // An old run is news again once its agent goes on, as after a retry, a sign-in or the sending of its draft. It must
    // not cost the latest one its place.
    const revived = newestBy(lastActiveAt).slice(0, keepLatest);
    for (const [index, session] of newestBy(beganAt).entries()) {
      if (index < keepLatest || revived.includes(session)) continue;
      deletions.push({
        sessionId: session.id,
        bucket: first.bucket,
        reason: 'retention_overflow',
        keepLatest,
        rank: index + 1,
      });
    }
  }
  return { deletions };
}
