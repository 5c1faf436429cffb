import { create } from 'zustand';
import { navigateToSession } from '../../routes/navigation';
import { holdTyping } from '../../ui/hold-typing';
import { flushTyping } from '../../ui/use-flush-on-leave';
import { getWorkspaceId } from '../workspace/workspace-state';
import { returnToDraft, setAttachments, setInput } from './session-drafts';
import { showFailure } from './session-failures';
import { createSession } from './session-lifecycle';
import { sendMessage } from './session-messaging';
import { EMPTY_DRAFT, type SessionDraft } from './session-state';

interface NewChatRequest {
  name?: string;
  label?: string;
  /** Sent at once. */
  initialMessage?: string;
  /** Put into the composer. */
  input?: string;
}

interface OpeningChat {
  isOpening: boolean;
  /** What is typed until the chat exists. If it cannot be created, the next one gets it. */
  draft: SessionDraft;
}

export const useOpeningChat = create<OpeningChat>(() => ({ isOpening: false, draft: EMPTY_DRAFT }));

export function changeOpeningDraft(change: Partial<SessionDraft>): void {
  useOpeningChat.setState(({ draft }) => ({ draft: { ...draft, ...change } }));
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
    if (initialMessage && !(await sendMessage(id, initialMessage))) returnToDraft(id, initialMessage);
  } catch (error) {
    showFailure('Failed to create chat', error);
  } finally {
    useOpeningChat.setState({ isOpening: false });
  }
}
