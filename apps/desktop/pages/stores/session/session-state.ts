import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { create } from 'zustand';
import type { SessionComposerOptions } from './composer-options';
import type { ClientSession } from './reducer/client-session';
import type { SessionListMeta } from './session-list-meta';

export interface SessionDraft {
  input: string;
  attachments: readonly FileAttachment[];
}

export const EMPTY_DRAFT: SessionDraft = Object.freeze({ input: '', attachments: [] });

/** A message was held back because a skill it names needs apps that are not connected. */
export interface PreconditionFailure {
  /** Tells one failure from the next. */
  id: number;
  sessionId: string;
  pendingInputId: string;
  skillSlugs: string[];
  missingSlugs: string[];
  missingCapabilities: string[];
}

export interface SessionMaps {
  sessions: ReadonlyMap<string, ClientSession>;
  meta: ReadonlyMap<string, SessionListMeta>;
  /** Most recent first when the list was built; newcomers go to the front, and activity does not reorder. */
  sessionIds: readonly string[];
  /** The sessions that carry their transcript. */
  loadedSessions: ReadonlySet<string>;
  drafts: ReadonlyMap<string, SessionDraft>;
  options: ReadonlyMap<string, SessionComposerOptions>;
}

export interface SessionState extends SessionMaps {
  /** Whether the workspace's session list has arrived. */
  isHydrated: boolean;
  /** The sessions of this workspace could not be loaded. */
  hydrationFailed: boolean;
  preconditionFailure: PreconditionFailure | null;
}

export const NO_SESSIONS: SessionMaps = {
  sessions: new Map(),
  meta: new Map(),
  sessionIds: [],
  loadedSessions: new Set(),
  drafts: new Map(),
  options: new Map(),
};

/** The sessions of the window's workspace. Read it through the session hooks; `sessionStore` changes it. */
export const useSessionStore = create<SessionState>(() => ({
  ...NO_SESSIONS,
  isHydrated: false,
  hydrationFailed: false,
  preconditionFailure: null,
}));
