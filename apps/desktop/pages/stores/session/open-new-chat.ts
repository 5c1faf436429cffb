import { create } from 'zustand';
import { navigateToSession } from '../../routes/navigation';
import { holdTyping } from '../../ui/hold-typing';
import { flushTyping } from '../../ui/use-flush-on-leave';
import { getWorkspaceId } from '../workspace/workspace-state';
import { returnToDraft, setAttachments, setInput } from './session-drafts';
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

export function changeOpeningDraft(change: Partial<SessionDraft>): void {
  useOpeningChat.setState(({ draft }) => ({ draft: { ...draft, ...change } }));
}

export function sendOnceOpen(text: string, extras: MessageExtras): void {
  useOpeningChat.setState(({ messages }) => ({ messages: [...messages, { text, extras }] }));
}

function takeMessages(): EarlyMessage[] {
  const { messages } = useOpeningChat.getState();
  useOpeningChat.setState({ messages: [] });
  return messages;
}

async function sendOrReturn(sessionId: string, { text, extras }: EarlyMessage): Promise<void> {
  if (!(await sendMessage(sessionId, text, extras))) returnToDraft(sessionId, text, extras.attachments);
}

/** Gives the chat what was typed so far, and what is typed until its own composer has the focus. */
function handOverDraft(sessionId: string): void {
  const typing = holdTyping();
  // An input method writes down its last word when the field loses the focus.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  flushTyping();
  const { input, attachments } = useOpeningChat.getState().draft;
  useOpeningChat.setState({ draft: EMPTY_DRAFT });
  if (input) setInput(sessionId, input);
  if (attachments.length > 0) setAttachments(sessionId, attachments);
  void typing.typed.then((text) => text && setInput(sessionId, input + text));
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
  if (input && !initialMessage) changeOpeningDraft({ input });
  try {
    const { id } = await createSession(workspaceId, { name, label });
    if (workspaceId !== getWorkspaceId()) return;
    handOverDraft(id);
    navigateToSession(id);
    useOpeningChat.setState({ isOpening: false });
    if (initialMessage) await sendOrReturn(id, { text: initialMessage, extras: {} });
    for (const message of takeMessages()) await sendOrReturn(id, message);
  } catch (error) {
    showFailure('Failed to create chat', error);
  } finally {
    // The next new chat gets what this one could not send.
    for (const { text, extras } of takeMessages().reverse()) {
      const { input, attachments } = useOpeningChat.getState().draft;
      changeOpeningDraft({
        input: [text, input].filter(Boolean).join('\n\n'),
        attachments: [...(extras.attachments ?? []), ...attachments],
      });
    }
    useOpeningChat.setState({ isOpening: false });
  }
}
