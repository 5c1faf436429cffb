import { isNothingNew } from '@ostral/core/automations/automation';
import type { SessionFields } from '@ostral/core/sessions/session-fields';
import { isAgentActive } from '@ostral/core/transcript/agent-state';
import { AUTOMATION_RUN_HISTORY_LIMIT } from '../automations/run-history';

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
    /** Position among those that it is counted with, the newest being 1. */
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

const isAtWork = ({ runtime }: RetainedSession) =>
  isAgentActive(runtime?.sessionState ?? 'idle') || Boolean(runtime?.backgroundTasks?.length);

/** A run gets a description, the start of its answer, once its agent has given one. */
const hasResult = ({ description }: RetainedSession) => Boolean(description) && !isNothingNew(description);

/** The user may be away for weeks, and archives what is to stay. No list shows the runs of the heartbeat. */
const isPutAside = (session: RetainedSession) =>
  Boolean(session.triggeredBy && (session.hasUnread || session.isArchived)) && hasResult(session);

const beganAt = ({ createdAt, lastMessageAt, lastUsedAt }: RetainedSession) =>
  createdAt ?? lastMessageAt ?? lastUsedAt ?? 0;

/**
 * Of each automation, and of each workspace's heartbeat, the latest few with a result stay, and the latest few without: a
 * week of failures, or an hour without news, must not cost the reports before it. What nobody has read, or was archived,
 * stays for as long as the history of the automation leads to it. Those at work are not counted.
 */
export function planGeneratedSessionJanitor(input: {
  sessions: readonly RetainedSession[];
  rules: readonly SessionRetentionRule[];
}): GeneratedSessionJanitorPlan {
  const managed = input.sessions
    .filter((session) => !isAtWork(session))
    .toSorted((a, b) => beganAt(b) - beganAt(a) || b.id.localeCompare(a.id))
    .flatMap((session) => classifyGeneratedSession(session, input.rules) ?? []);
  const deletions: GeneratedSessionJanitorPlan['deletions'] = [];
  const rivals = Map.groupBy(managed, ({ bucket, session }) => `${bucket.key}:${hasResult(session)}`);
  for (const newestFirst of rivals.values()) {
    for (const [index, { session, bucket, rule }] of newestFirst.entries()) {
      const { keepLatest } = rule;
      if (index < (isPutAside(session) ? AUTOMATION_RUN_HISTORY_LIMIT : keepLatest)) continue;
      const rank = index + 1;
      deletions.push({ sessionId: session.id, bucket, reason: 'retention_overflow', keepLatest, rank });
    }
  }
  return { deletions };
}
