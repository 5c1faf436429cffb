/*
 * Gathers the session operations of the neighbouring modules into one object, so that a screen or
 * another store needs a single import. The object holds functions and no state of its own. Changes
 * to a session's record, such as its name, flag or label, are built here as typed commands and go
 * through `persist`; nearly everything else is passed on as it is imported.
 */
import { openNewChat } from './open-new-chat';
import { addAttachment, changeInput, returnToDraft, setAttachments, setInput } from './session-drafts';
import { initEventBridge } from './session-event-bridge';
import { getSession, resolveSessionHandle } from './session-handles';
import {
  createSession,
  deleteSession,
  forkAtMessage,
  persist,
  runCommand,
  updateOptions,
} from './session-lifecycle';
import {
  clearTransientState,
  ensureSessionCanShow,
  ensureSessionMessagesLoaded,
  hydrateWorkspace,
} from './session-loading';
import { cancelProcessing, retryLastMessage, sendMessage } from './session-messaging';
import { dismissPreconditionFailure, promptAnswers, retryPreconditionFailure } from './session-prompts';

/** Everything a screen does to a session. Each operation takes the session's id or a legacy handle of it. */
export const sessionStore = {
  initEventBridge,
  hydrateWorkspace,
  clearTransientState,
  resolveSessionHandle,
  getSession,
  ensureSessionMessagesLoaded,
  ensureSessionCanShow,
  // `void` drops the promise, so the caller gets nothing to wait for. Code that needs the messages
  // first awaits `ensureSessionMessagesLoaded` itself.
  onNavigateToSession: (handle: string) => void ensureSessionMessagesLoaded(handle),

  create: createSession,
  delete: deleteSession,
  openNewChat,
  forkAtMessage,
  runCommand,
  // The `type` of the command picks the change, and the result of `persist` goes back to the
  // caller as it is.
  rename: (id: string, name: string) => persist(id, { type: 'rename', name }),
  flag: (id: string) => persist(id, { type: 'flag' }),
  unflag: (id: string) => persist(id, { type: 'unflag' }),
  archive: (id: string) => persist(id, { type: 'archive' }),
  unarchive: (id: string) => persist(id, { type: 'unarchive' }),
  markRead: (id: string) => persist(id, { type: 'markRead' }),
  markUnread: (id: string) => persist(id, { type: 'markUnread' }),
  // Null travels in the command as a value and is not left out. The third argument words the
  // failure for this one change.
  updateLabel: (id: string, label: string | null) =>
    persist(id, { type: 'setLabel', label }, 'Failed to set session label'),
  setProject: (id: string, projectId: string | null) =>
    persist(id, { type: 'setProject', projectId }, 'Failed to set session project'),
  setSchedule: (id: string, scheduledAt: number | null) =>
    persist(id, { type: 'setSchedule', scheduledAt }, 'Failed to set session schedule'),

  setInput,
  changeInput,
  setAttachments,
  addAttachment,
  returnToDraft,
  updateOptions,
  sendMessage,
  retryLastMessage,
  cancelProcessing,
  ...promptAnswers,
  retryPreconditionFailure,
  dismissPreconditionFailure,
};
