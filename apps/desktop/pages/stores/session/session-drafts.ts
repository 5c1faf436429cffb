import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { asTyped } from '@ostral/core/mentions/mention-tokens';
import { chatOfDraft } from '@ostral/core/sessions/answer-draft';
import { create } from 'zustand';
import { rpc } from '../../bridge-client/requests';
import { flushTyping } from '../../ui/use-flush-on-leave';
import { reportFailure } from './session-failures';
import { sessionIdOf } from './session-handles';
import { withEntry } from './session-maps';
import { EMPTY_DRAFT, type SessionDraft, useSessionStore } from './session-state';

const DRAFT_SAVE_DELAY_MS = 500;

interface PendingSave {
  text: string;
  timer?: ReturnType<typeof setTimeout>;
}

/**
 * By session, what the main process does not yet have. A save that fails, as on a full disk, stays here, and is tried
 * again before the page goes away.
 */
const pendingSaves = new Map<string, PendingSave>();

export function cancelDraftSave(sessionId: string): void {
  clearTimeout(pendingSaves.get(sessionId)?.timer);
  pendingSaves.delete(sessionId);
}

/** By session, the newest save of its files that has not succeeded yet. */
const savingFiles = new Map<string, Promise<void>>();

/** Most files are read sooner, and a message that is shown for a moment only would flicker. */
const SHOW_DELAY_MS = 300;

export interface WaitingMessage {
  sessionId: string;
  message: string;
  attachments: readonly FileAttachment[];
}

/** The messages that have left the composer, but not yet the page. */
const waiting = new Set<WaitingMessage>();

/** Those that the user has begun to miss. */
export const useMissedMessages = create<{ shown: readonly WaitingMessage[] }>(() => ({ shown: [] }));

/** By session, the drafts of the workspaces that the window has left. Dictated words or a refused message may follow. */
const leftBehind = new Map<string, SessionDraft>();

function draftOf(sessionId: string): SessionDraft {
  return useSessionStore.getState().drafts.get(sessionId) ?? leftBehind.get(sessionId) ?? EMPTY_DRAFT;
}

function saveDraft(sessionId: string, typed: string): void {
  clearTimeout(pendingSaves.get(sessionId)?.timer);
  const save: PendingSave = { text: typed };
  pendingSaves.set(sessionId, save);
  const messages = [...waiting].flatMap((one) => (one.sessionId === sessionId ? one.message : []));
  const text = [...messages, typed].filter(Boolean).join('\n\n');
  const saved = text
    ? rpc('session.setDraft', { sessionId, text })
    : rpc('session.deleteDraft', { sessionId });
  saved.then(
    () => pendingSaves.get(sessionId) === save && pendingSaves.delete(sessionId),
    (error: unknown) => reportFailure('Failed to persist draft', error),
  );
}

/** Begins once the present step is over, in which a file goes from the composer to a message that has to wait. */
function saveFiles(sessionId: string): void {
  const saving = (savingFiles.get(sessionId) ?? Promise.resolve()).then(async () => {
    const sent = [...waiting].flatMap((one) => (one.sessionId === sessionId ? one.attachments : []));
    const files = [...sent, ...draftOf(sessionId).attachments].filter(({ keptAs }) => keptAs);
    try {
      await rpc('session.setDraftFiles', { sessionId, files });
      if (savingFiles.get(sessionId) === saving) savingFiles.delete(sessionId);
    } catch (error) {
      reportFailure('Failed to keep the files of a draft', error);
    }
  });
  savingFiles.set(sessionId, saving);
}

/** What the main process could not keep, as on a full disk, is here alone. */
function withOwnFiles(sessionId: string, saved: readonly FileAttachment[]): readonly FileAttachment[] {
  const own = draftOf(sessionId).attachments;
  if (savingFiles.has(sessionId) || [...waiting].some((one) => one.sessionId === sessionId)) return own;
  return [...saved, ...own.filter(({ keptAs }) => !keptAs)];
}

export function showSavedFiles(sessionId: string, files: readonly FileAttachment[]): void {
  changeDraft(sessionId, { attachments: withOwnFiles(sessionId, files) });
}

/** What is being typed here, or is still to be sent, is newer than what the main process has saved. */
const isNewerHere = (sessionId: string) =>
  pendingSaves.has(sessionId) || [...waiting].some((one) => one.sessionId === sessionId);

/** A chat has one draft, which every window shows. */
export function showSavedDraft(sessionId: string, text: string): void {
  if (!isNewerHere(sessionId)) changeDraft(sessionId, { input: text });
}

/** `from` has the fields that have just gone from the chat. The saved text has what was typed into them. */
export function showJoinedDraft(sessionId: string, text: string, from: readonly string[]): void {
  void flushTyping();
  const fields = [sessionId, ...from];
  if (fields.some(isNewerHere))
    setInput(sessionId, fields.flatMap((id) => draftOf(id).input || []).join('\n\n'));
  else changeDraft(sessionId, { input: text });
  for (const id of from) if (draftOf(id).input) setInput(id, '');
}

/**
 * Shows a message that has to wait before it can be sent, and saves it, so that it outlives the page. Answers how to end
 * that.
 */
export function keepInSavedDraft(
  sessionId: string,
  message: string,
  attachments: readonly FileAttachment[],
): () => void {
  const kept = { sessionId, message, attachments };
  const save = () => {
    saveDraft(sessionId, draftOf(sessionId).input);
    if (attachments.length > 0) saveFiles(sessionId);
  };
  waiting.add(kept);
  save();
  const timer = setTimeout(
    () => useMissedMessages.setState(({ shown }) => ({ shown: [...shown, kept] })),
    SHOW_DELAY_MS,
  );
  return () => {
    clearTimeout(timer);
    useMissedMessages.setState(({ shown }) => ({ shown: shown.filter((other) => other !== kept) }));
    waiting.delete(kept);
    save();
  };
}

/** Saves now what was typed in the last moments, before the page or the workspace goes away. */
export function flushDraftSaves(): void {
  for (const [sessionId, { text }] of pendingSaves) saveDraft(sessionId, text);
}

/** Before the window moves on to another workspace. */
export function leaveDrafts(): void {
  flushDraftSaves();
  for (const [sessionId, draft] of useSessionStore.getState().drafts) leftBehind.set(sessionId, draft);
}

/**
 * Answers the drafts of a workspace's chats: the saved texts, without the messages that are still to be sent, and what
 * could not be saved.
 */
export function returnToDrafts(
  sessionIds: readonly string[],
  saved: Record<string, string>,
  savedFiles: Record<string, readonly FileAttachment[]>,
): Record<string, SessionDraft> {
  const kept = sessionIds.filter((sessionId) => leftBehind.has(sessionId));
  const drafts = [...new Set([...Object.keys(saved), ...Object.keys(savedFiles), ...kept])].map(
    (sessionId) => {
      const { input } = draftOf(sessionId);
      const attachments = withOwnFiles(sessionId, savedFiles[sessionId] ?? []);
      return [sessionId, { input: isNewerHere(sessionId) ? input : (saved[sessionId] ?? ''), attachments }];
    },
  );
  for (const sessionId of sessionIds) leftBehind.delete(sessionId);
  return Object.fromEntries(drafts);
}

/** For a page that is about to be ended from outside. A field hands its last words over once it has lost the focus. */
export async function saveTypedText(): Promise<void> {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  await new Promise((resolve) => setTimeout(resolve));
  const saving = flushTyping();
  flushDraftSaves();
  await Promise.all([saving, ...savingFiles.values()]);
}

let isLeaving = false;

/** The composer hands over its last words on the same event, possibly after this has run. Those are saved at once. */
export function flushDraftSavesBeforeUnload(): void {
  flushDraftSaves();
  isLeaving = true;
  // The page stays when a dialog takes the request to close.
  setTimeout(() => {
    isLeaving = false;
  });
}

function changeDraft(sessionId: string, change: Partial<SessionDraft>): void {
  useSessionStore.setState(({ drafts }) => ({
    drafts: withEntry(drafts, sessionId, { ...draftOf(sessionId), ...change }),
  }));
}

export function setInput(handle: string, text: string): void {
  const sessionId = sessionIdOf(handle);
  changeDraft(sessionId, { input: text });
  if (text && !isLeaving) {
    // While the user types on, too: a crash must not take all since their last pause.
    const timer =
      pendingSaves.get(sessionId)?.timer ??
      setTimeout(() => saveDraft(sessionId, draftOf(sessionId).input), DRAFT_SAVE_DELAY_MS);
    pendingSaves.set(sessionId, { text, timer });
  } else if (isLeaving) saveDraft(sessionId, text);
  else {
    cancelDraftSave(sessionId);
    const save: PendingSave = { text };
    pendingSaves.set(sessionId, save);
    // A draft goes only after the message that it has become.
    queueMicrotask(() => pendingSaves.get(sessionId) === save && saveDraft(sessionId, text));
  }
}

/** With their chat. */
export function forgetAnswers(sessionId: string): void {
  for (const id of useSessionStore.getState().drafts.keys())
    if (id !== sessionId && chatOfDraft(id) === sessionId) setInput(id, '');
}

/** For a text that comes from outside of the composer. What is being typed is kept. */
export function changeInput(handle: string, change: (input: string) => string): void {
  void flushTyping();
  setInput(handle, change(draftOf(sessionIdOf(handle)).input));
}

export function setAttachments(handle: string, attachments?: readonly FileAttachment[]): void {
  const sessionId = sessionIdOf(handle);
  const before = draftOf(sessionId).attachments;
  changeDraft(sessionId, { attachments: attachments?.length ? attachments : EMPTY_DRAFT.attachments });
  // Most messages have none.
  if (before.length > 0 || attachments?.length) saveFiles(sessionId);
}

export function addAttachment(handle: string, attachment: FileAttachment): void {
  setAttachments(handle, [...draftOf(sessionIdOf(handle)).attachments, attachment]);
}

/** Puts a message that was refused in front of what has been typed since. */
export function returnToDraft(
  handle: string,
  text: string,
  attachments: readonly FileAttachment[] = [],
): void {
  void flushTyping();
  const typedSince = draftOf(sessionIdOf(handle));
  setInput(handle, [asTyped(text), typedSince.input].filter(Boolean).join('\n\n'));
  setAttachments(handle, [...attachments, ...typedSince.attachments]);
}
