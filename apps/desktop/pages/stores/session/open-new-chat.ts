import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { create } from 'zustand';
import { navigateToSession } from '../../routes/navigation';
import { flushTyping } from '../../ui/use-flush-on-leave';
import { getWorkspaceId } from '../workspace/workspace-state';
import { addAttachment, returnToDraft } from './session-drafts';
import { showFailure } from './session-failures';
import { createSession } from './session-lifecycle';
import { type MessageExtras, sendMessage } from './session-messaging';
import { EMPTY_DRAFT, type SessionDraft } from './session-state';

interface NewChatRequest {
  name?: string;
  label?: string;
  /** Sent at once. */
  initialMessage?: string;
  /** Put into the composer. */
  input?: string;
}

const joinDrafts = (drafts: readonly SessionDraft[]): SessionDraft => ({
  input: drafts
    .map(({ input }) => input)
    .filter(Boolean)
    .join('\n\n'),
  attachments: drafts.flatMap(({ attachments }) => attachments),
});

let presses = 0;

/** What the user writes in a new chat until its own composer is there. */
export class OpeningChat {
  readonly key = ++presses;
  sessionId?: string;
  private messages: { text: string; extras: MessageExtras }[] = [];

  constructor(public draft: SessionDraft) {}

  async send(text: string, extras: MessageExtras = {}): Promise<void> {
    const { sessionId } = this;
    if (!sessionId) this.messages.push({ text, extras });
    else if (!(await sendMessage(sessionId, text, extras)))
      returnToDraft(sessionId, text, extras.attachments);
  }

  /** For a file that was still being read as its composer went. */
  addAttachment(file: FileAttachment): void {
    if (this.sessionId) addAttachment(this.sessionId, file);
    else this.draft = joinDrafts([this.draft, { input: '', attachments: [file] }]);
  }

  /** Sends what was entered before the chat existed. */
  async begin(sessionId: string): Promise<void> {
    this.sessionId = sessionId;
    const early = this.messages;
    this.messages = [];
    await Promise.all(early.map(({ text, extras }) => this.send(text, extras)));
  }

  /** Gives the chat what was not sent. */
  handOver(): void {
    const { input, attachments } = this.draft;
    if (this.sessionId && (input || attachments.length > 0))
      returnToDraft(this.sessionId, input, attachments);
  }

  get unsent(): SessionDraft {
    const early = this.messages.map(({ text, extras: { attachments = [] } }) => ({
      input: text,
      attachments,
    }));
    return joinDrafts([...early, this.draft]);
  }
}

/** The new chat whose passing composer is shown: the newest, until its own composer is there or the user goes elsewhere. */
export const useOpeningChat = create<{ shown?: OpeningChat }>(() => ({}));

/** Fired at the window once a new chat's own composer has the focus and all that was typed before. */
export const DRAFT_TAKEN_OVER_EVENT = 'tarnovel:draft-taken-over';

/** What was written in chats that could not be created. The next one gets it. */
let leftOver = EMPTY_DRAFT;

/** The draft moves over in the same step, so that no key falls between the two composers. */
export function endPassingComposer(): void {
  const { shown } = useOpeningChat.getState();
  if (!shown) return;
  // An input method writes down its last word when the field loses the focus.
  document.querySelector<HTMLElement>('[data-composing]')?.blur();
  void flushTyping();
  useOpeningChat.setState({ shown: undefined });
  shown.handOver();
}

/** Creates a chat and shows it. Never rejects: a failure is shown to the user. */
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
  endPassingComposer();
  const chat = new OpeningChat(
    input && !initialMessage ? joinDrafts([leftOver, { input, attachments: [] }]) : leftOver,
  );
  leftOver = EMPTY_DRAFT;
  if (initialMessage) void chat.send(initialMessage);
  useOpeningChat.setState({ shown: chat });
  const isShown = () => useOpeningChat.getState().shown === chat;
  try {
    const { id } = await createSession(workspaceId, { name, label });
    const begun = chat.begin(id);
    if (isShown()) navigateToSession(id);
    else chat.handOver();
    await begun;
  } catch (error) {
    if (isShown()) endPassingComposer();
    leftOver = joinDrafts([leftOver, chat.unsent]);
    showFailure('Failed to create chat', error);
  }
}
