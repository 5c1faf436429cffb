import type { OstralContextBlock } from '../agent/context-block';
import type { EffortLevel } from '../models/effort';
import { pickDefined, pickPresent } from '../records/pick';
import type { AwaitedSignIn } from './auth-request';
import type { ChatFolder } from './renamed-folders';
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

/** "plan" and "tool" are found in older files. */
export type LastMessageRole = 'user' | 'assistant' | 'error' | 'plan' | 'tool';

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
  /** The task that the session works on. */
  todoTaskId?: string;
  /** The task that a later session has taken over from this one. */
  formerTaskId?: string;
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
  /** All those in which its agent has worked, the latest last. */
  folders?: ChatFolder[];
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
  /** What the run of an automation had told the user before they joined in. */
  runResult?: string;
  lastDescriptionAt?: number;
  /** The task-status line. */
  progressNext?: string;
  lastProgressAt?: number;
  scheduledAt?: number;
  /** The end of the longest wait for an answer to what was sent from a card here. Nobody waits for one to a call. */
  replyAwaitedUntil?: number;
  /** Whether files in the folder of an unattended run are the user's by now: they got or changed them. */
  hasEditedFiles?: boolean;
  /** By the uuids of messages that the agent has not got yet, what it was to be told with them. */
  untoldContext?: Record<string, OstralContextBlock[]>;
  /** The drafts of which the agent was told that they were sent or dismissed in another chat, or that their send failed. */
  toldEndedCards?: string[];
  /** The apps that the agent waits for the user to connect. */
  awaitedSignIns?: AwaitedSignIn[];
  /** By path, the time and size of each file that the agent knows, as it last had it. */
  fileVersions?: Record<string, string>;
}

export type SessionField = keyof SessionFields;

interface FieldDecision {
  /** "transcript" for what is worked out from the conversation, "session" for what its metadata alone can tell. */
  owner: 'session' | 'transcript';
  /** Whether the field can be taken away again. One that cannot keeps its value where a change has none. */
  clearable: boolean;
  /** Whether a fork starts with it. */
  forked: boolean;
  /** Whether a shared copy of the chat carries it. */
  shared: boolean;
}

/** Storing, loading, patching, forking and sharing a session go by this table. */
const SESSION_FIELDS = {
  createdAt: { owner: 'session', clearable: false, forked: false, shared: true },
  lastUsedAt: { owner: 'session', clearable: false, forked: false, shared: true },
  lastMessageAt: { owner: 'transcript', clearable: false, forked: false, shared: false },
  preview: { owner: 'transcript', clearable: false, forked: false, shared: false },
  messageCount: { owner: 'transcript', clearable: false, forked: false, shared: false },
  compactionCount: { owner: 'transcript', clearable: false, forked: false, shared: false },
  tokenUsage: { owner: 'transcript', clearable: false, forked: false, shared: true },
  hasUnread: { owner: 'session', clearable: false, forked: false, shared: false },
  lastReadMessageId: { owner: 'session', clearable: true, forked: false, shared: false },
  isFlagged: { owner: 'session', clearable: false, forked: false, shared: true },
  label: { owner: 'session', clearable: true, forked: true, shared: false },
  projectId: { owner: 'session', clearable: true, forked: true, shared: false },
  todoTaskId: { owner: 'session', clearable: true, forked: false, shared: false },
  formerTaskId: { owner: 'session', clearable: false, forked: false, shared: false },
  isArchived: { owner: 'session', clearable: false, forked: false, shared: true },
  archivedAt: { owner: 'session', clearable: true, forked: false, shared: true },
  hidden: { owner: 'session', clearable: false, forked: false, shared: true },
  triggeredBy: { owner: 'session', clearable: true, forked: false, shared: true },
  contextBundleId: { owner: 'session', clearable: false, forked: false, shared: false },
  connectionBinding: { owner: 'session', clearable: false, forked: true, shared: true },
  workingDirectory: { owner: 'session', clearable: false, forked: true, shared: false },
  folders: { owner: 'session', clearable: false, forked: true, shared: false },
  sourceOverrides: { owner: 'session', clearable: true, forked: true, shared: false },
  sharedUrl: { owner: 'session', clearable: true, forked: false, shared: true },
  sharedId: { owner: 'session', clearable: true, forked: false, shared: true },
  model: { owner: 'session', clearable: true, forked: true, shared: true },
  advisorModel: { owner: 'session', clearable: true, forked: true, shared: true },
  effort: { owner: 'session', clearable: true, forked: true, shared: true },
  contextWindowBeforeCompaction: { owner: 'session', clearable: true, forked: true, shared: true },
  imageModel: { owner: 'session', clearable: false, forked: false, shared: false },
  description: { owner: 'session', clearable: false, forked: false, shared: false },
  runResult: { owner: 'session', clearable: false, forked: false, shared: false },
  lastDescriptionAt: { owner: 'session', clearable: false, forked: false, shared: false },
  progressNext: { owner: 'session', clearable: false, forked: false, shared: false },
  lastProgressAt: { owner: 'session', clearable: false, forked: false, shared: false },
  scheduledAt: { owner: 'session', clearable: true, forked: false, shared: false },
  replyAwaitedUntil: { owner: 'session', clearable: false, forked: false, shared: false },
  hasEditedFiles: { owner: 'session', clearable: false, forked: false, shared: false },
  untoldContext: { owner: 'session', clearable: false, forked: false, shared: false },
  toldEndedCards: { owner: 'session', clearable: false, forked: false, shared: false },
  awaitedSignIns: { owner: 'session', clearable: false, forked: false, shared: false },
  fileVersions: { owner: 'session', clearable: false, forked: true, shared: false },
} as const satisfies Record<SessionField, FieldDecision>;

export const SESSION_PERSISTENT_FIELDS = Object.keys(SESSION_FIELDS) as SessionField[];

const fieldsWhere = (holds: (decision: FieldDecision) => boolean) =>
  SESSION_PERSISTENT_FIELDS.filter((field) => holds(SESSION_FIELDS[field]));

export const SESSION_OWNED_FIELDS = fieldsWhere(({ owner }) => owner === 'session');
export const FORKED_SESSION_FIELDS = fieldsWhere(({ forked }) => forked);
export const SHARED_SESSION_FIELDS = fieldsWhere(({ shared }) => shared);

/** The persistent fields that `source` holds with a value. */
export function pickSessionFields<T extends SessionFields>(source: T): Pick<T, SessionField> {
  return pickDefined(source, SESSION_PERSISTENT_FIELDS);
}

/** What `change` does to a session's fields: a key that is present without a value clears its field, if it can be. */
export function sessionFieldChanges(change: SessionFields): SessionFields {
  const changeable = SESSION_PERSISTENT_FIELDS.filter(
    (field) => change[field] !== undefined || SESSION_FIELDS[field].clearable,
  );
  return pickPresent(change, changeable);
}

type ClearableField = {
  [Field in SessionField]: (typeof SESSION_FIELDS)[Field]['clearable'] extends true ? Field : never;
}[SessionField];

/** A change of fields as the pages are told of it: an absent one is unchanged, and null clears it. */
export type SessionFieldsPatch = Omit<SessionFields, ClearableField> & {
  [Field in ClearableField]?: SessionFields[Field] | null;
} & { name?: string | null };
