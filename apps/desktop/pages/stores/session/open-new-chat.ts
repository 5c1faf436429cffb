import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { create } from 'zustand';
import { navigateToSession } from '../../routes/navigation';
import { holdTyping } from '../../ui/hold-typing';
import { flushTyping } from '../../ui/use-flush-on-leave';
import { useDataStore } from '../data/data-state';
import { getWorkspaceId } from '../workspace/workspace-state';
import { returnToDraft, setAttachments, setInput } from './session-drafts';
import { showFailure } from './session-failures';
import { createSession } from './session-lifecycle';
import { type MessageExtras, sendMessage } from './session-messaging';
import { EMPTY_DRAFT, type SessionDraft, useSessionStore } from './session-state';

interface NewChatRequest {
  name?: string;
  label?: string;
  /** Sent at once. */
  initialMessage?: string;
  /** Put into the composer. */
  input?: string;
}

interface EarlyMessage {
  text: string;
  extras: MessageExtras;
}

interface OpeningChat {
  isOpening: boolean;
  /** What is typed until the chat exists. If it cannot be created, the next one gets it. */
  draft: SessionDraft;
  /** Sent by the user before the chat exists, so they wait for it. */
  messages: EarlyMessage[];
}

export const useOpeningChat = create<OpeningChat>(() => ({
  isOpening: false,
  draft: EMPTY_DRAFT,
  messages: [],
}));

/** Fired at the window once a new chat's own composer has the focus and all that was typed before. */
export const DRAFT_TAKEN_OVER_EVENT = 'tarnovel:draft-taken-over';

const draftOf = (sessionId: string) => useSessionStore.getState().drafts.get(sessionId) ?? EMPTY_DRAFT;

export function changeOpeningDraft(change: Partial<SessionDraft>): void {
  useOpeningChat.setState(({ draft }) => ({ draft: { ...draft, ...change } }));
}

/** The chat that has opened, for a file that was still being read. Unset while one is on its way, or failed. */
let opened: { sessionId: string; files: readonly FileAttachment[] } | undefined;

export function changeOpeningAttachments(files: readonly FileAttachment[]): void {
  if (!opened) {
    changeOpeningDraft({ attachments: files });
    return;
  }
  const { sessionId, files: handedOver } = opened;
  opened = { sessionId, files };
  const late = files.filter((file) => !handedOver.includes(file));
  setAttachments(sessionId, [...draftOf(sessionId).attachments, ...late]);
}

export function sendOnceOpen(text: string, extras: MessageExtras): void {
  useOpeningChat.setState(({ messages }) => ({ messages: [...messages, { text, extras }] }));
}

function takeMessages(): EarlyMessage[] {
  const { messages } = useOpeningChat.getState();
  useOpeningChat.setState({ messages: [] });
  return messages;
}

/** The next new chat gets what this one could not send. */
function returnToOpeningDraft(messages: readonly EarlyMessage[]): void {
  flushTyping();
  const { draft } = useOpeningChat.getState();
  changeOpeningDraft({
    input: [...messages.map(({ text }) => text), draft.input].filter(Boolean).join('\n\n'),
    attachments: [...messages.flatMap(({ extras }) => extras.attachments ?? []), ...draft.attachments],
  });
}

async function sendOrReturn(sessionId: string, { text, extras }: EarlyMessage): Promise<void> {
  if (!(await sendMessage(sessionId, text, extras))) returnToDraft(sessionId, text, extras.attachments);
}

/** Sends the draft of a chat whose composer is not there yet to do it. */
function sendDraft(sessionId: string): void {
  const { input, attachments } = draftOf(sessionId);
  const text = input.trim();
  if (text === '' && attachments.length === 0) return;
  setInput(sessionId, '');
  setAttachments(sessionId);
  void sendOrReturn(sessionId, { text, extras: { attachments } });
}

/** For a chat whose composer never comes. */
const MAX_HOLD_MS = 10_000;

/** Gives the chat what was typed so far, and what is typed until its own composer has the focus. */
function handOverDraft(sessionId: string): void {
  const add = (text: string) => text && setInput(sessionId, draftOf(sessionId).input + text);
  const sendsOnEnter = (useDataStore.getState().config?.sendMessageKey ?? 'enter') === 'enter';
  const typing = holdTyping(
    sendsOnEnter
      ? (text) => {
          add(text);
          sendDraft(sessionId);
        }
      : undefined,
  );
  setTimeout(typing.release, MAX_HOLD_MS);
  // An input method writes down its last word when the field loses the focus.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  flushTyping();
  const { input, attachments } = useOpeningChat.getState().draft;
  useOpeningChat.setState({ draft: EMPTY_DRAFT });
  opened = { sessionId, files: attachments };
  if (input) setInput(sessionId, input);
  if (attachments.length > 0) setAttachments(sessionId, attachments);
  void typing.typed.then(add).then(() => window.dispatchEvent(new Event(DRAFT_TAKEN_OVER_EVENT)));
}

/** Creates a chat and shows it. Never rejects: a failure is shown to the user. A call during another does nothing. */
export async function openNewChat({
  name,
  label,
  initialMessage,
  input,
}: NewChatRequest = {}): Promise<void> {
  const workspaceId = getWorkspaceId();
  if (!workspaceId) {
    console.warn('[SessionStore] Cannot open new chat: no workspace ID');
    return;
  }
  if (useOpeningChat.getState().isOpening) return;
  useOpeningChat.setState({ isOpening: true });
  opened = undefined;
  if (input && !initialMessage) changeOpeningDraft({ input });
  const id = await createSession(workspaceId, { name, label }).then(
    (session) => (workspaceId === getWorkspaceId() ? session.id : undefined),
    (error) => void showFailure('Failed to create chat', error),
  );
  if (id) {
    handOverDraft(id);
    navigateToSession(id);
  }
  // From here on another new chat may open, which has messages of its own.
  const messages = takeMessages();
  if (!id) returnToOpeningDraft(messages);
  useOpeningChat.setState({ isOpening: false });
  if (!id) return;
  // At once, or what the user enters next in the chat's own composer would overtake them.
  const first = initialMessage ? [{ text: initialMessage, extras: {} }] : [];
  await Promise.all([...first, ...messages].map((message) => sendOrReturn(id, message)));
}
