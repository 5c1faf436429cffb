import type { EffortLevel } from '../models/effort';
import { pickDefined } from '../records/pick';
import type { SessionBinding } from './session-binding';

export interface SessionTokenUsage {
  inputTokens: number;
  outputTokens: number;
  totalTokens: number;
  contextTokens: number;
  costUsd: number;
  cacheReadTokens?: number;
  cacheCreationTokens?: number;
}

/** The automation run that started a session. */
export interface SessionTrigger {
  automationId: string;
  runId?: string;
}

export type LastMessageRole = 'user' | 'assistant' | 'error';

/** Fields that have one name and meaning on disk, in memory and in the pages. Times are epoch milliseconds. */
export interface SessionFields {
  createdAt?: number;
  lastUsedAt?: number;
  lastMessageAt?: number;
  /** The start of the latest visible message. */
  preview?: string;
  messageCount?: number;
  compactionCount?: number;
  tokenUsage?: SessionTokenUsage;
  hasUnread?: boolean;
  lastReadMessageId?: string;
  isFlagged?: boolean;
  label?: string;
  projectId?: string;
  isArchived?: boolean;
  archivedAt?: number;
  /** Left out of session lists, as heartbeat and automation runs are. */
  hidden?: boolean;
  triggeredBy?: SessionTrigger;
  /** The macOS application that had the focus when the session was started from the floating panel. */
  contextBundleId?: string;
  connectionBinding?: SessionBinding;
  /** Absent for a session that works in its own folder. */
  workingDirectory?: string;
  /** Slugs of the connected apps the session may use; absent or empty means all of them. */
  sourceOverrides?: string[];
  sharedUrl?: string;
  sharedId?: string;
  model?: string;
  advisorModel?: string;
  effort?: EffortLevel;
  contextWindowBeforeCompaction?: number;
  imageModel?: string;
  /** A generated summary of the session's state, shown under its title. */
  description?: string;
  lastDescriptionAt?: number;
  scheduledAt?: number;
}

/** The task-status line of a session. */
export interface SessionProgress {
  progressNext?: string;
  lastProgressAt?: number;
}

export const SESSION_PERSISTENT_FIELDS = [
  'id',
  'workspaceRootPath',
  'sdkSessionId',
  'sdkCwd',
  'createdAt',
  'lastUsedAt',
  'lastMessageAt',
  'compactionCount',
  'name',
  'isFlagged',
  'label',
  'projectId',
  'hidden',
  'lastReadMessageId',
  'hasUnread',
  'workingDirectory',
  'sourceOverrides',
  'model',
  'advisorModel',
  'llmConnection',
  'connectionLocked',
  'effort',
  'contextWindowBeforeCompaction',
  'imageModel',
  'sharedUrl',
  'sharedId',
  'isArchived',
  'archivedAt',
  'triggeredBy',
  'contextBundleId',
  'description',
  'lastDescriptionAt',
  'progressNext',
  'lastProgressAt',
  'scheduledAt',
] as const;

type PersistentField = (typeof SESSION_PERSISTENT_FIELDS)[number];

/** The persistent fields that `source` holds with a value. */
export function pickSessionFields<T extends object>(source: T): Pick<T, PersistentField & keyof T> {
  const held = SESSION_PERSISTENT_FIELDS.filter((key): key is PersistentField & keyof T => key in source);
  return pickDefined(source, held);
}
