import { navigateToSession } from '../../routes/navigation';
import { createSingleFlight } from '../../telemetry/single-flight';
import { holdTyping } from '../../ui/hold-typing';
import { getWorkspaceId } from '../workspace/workspace-state';
import { returnToDraft, setInput } from './session-drafts';
import { showFailure } from './session-failures';
import { createSession } from './session-lifecycle';
import { sendMessage } from './session-messaging';

interface NewChatRequest {
  name?: string;
  label?: string;
  /** Sent at once. */
  initialMessage?: string;
  /** Put into the composer. */
  input?: string;
}

const opening = createSingleFlight();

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
  if (opening.pending) return;
  // The user types on at once, and the first letters belong to the new chat.
  const typing = initialMessage ? undefined : holdTyping();
  await opening
    .run(async () => {
      const { id } = await createSession(workspaceId, { name, label });
      if (workspaceId !== getWorkspaceId()) return typing?.release();
      if (input && !initialMessage) setInput(id, input);
      void typing?.typed.then((text) => text && setInput(id, `${input ?? ''}${text}`));
      navigateToSession(id);
      if (initialMessage && !(await sendMessage(id, initialMessage))) returnToDraft(id, initialMessage);
    })
    .catch((error: unknown) => {
      typing?.release();
      showFailure('Failed to create chat', error);
    });
}
