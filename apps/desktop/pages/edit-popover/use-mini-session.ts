/*
 * Runs the agent session behind an edit popover. The first send creates a hidden session with the
 * chosen model, later sends reuse it, and a message that cannot be delivered goes back to the
 * draft with its files. The start is kept as a promise in a ref for the sends, while the id in
 * state is for rendering and for changes of model.
 */
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { type Dispatch, type SetStateAction, useRef, useState } from 'react';
import { rpc } from '../bridge-client/requests';
import { sessionStore } from '../stores/session/session-store';
import { getWorkspaceId } from '../stores/workspace/workspace-state';
import { toastFailure } from '../ui/toast-failure';
import { flushTyping } from '../ui/use-flush-on-leave';
import { buildEditRequestPrompt, type EditRequestContext } from './edit-request';

export interface MiniSessionOptions {
  context: EditRequestContext;
  model?: string;
  systemPromptPreset?: 'default' | 'mini';
  /** "none" runs the agent in the session's own folder. */
  workingDirectory?: string;
  /** Gives a refused request back. */
  setDraft: Dispatch<SetStateAction<string>>;
}

/** The hidden session of one opening of the popover, which its first message creates. */
export function useMiniSession({
  context,
  model = 'haiku',
  systemPromptPreset = 'mini',
  workingDirectory = 'none',
  setDraft,
}: MiniSessionOptions) {
  const [sessionId, setSessionId] = useState<string>();
  const [choice, setChoice] = useState<{ model: string; llmConnection?: string }>({ model });
  const [attachments, setAttachments] = useState<FileAttachment[]>([]);
  // A ref, because a second send from the same render has to see the running start at once.
  // Undefined means that none was begun or that the last one failed.
  const creation = useRef<Promise<string | undefined>>(undefined);

  // A failure is reported here and resolves to undefined, which send handles like a refused
  // message.
  async function create(workspaceId: string): Promise<string | undefined> {
    try {
      const { id } = await sessionStore.create(workspaceId, {
        ...choice,
        systemPromptPreset,
        workingDirectory,
        hidden: true,
      });
      setSessionId(id);
      return id;
    } catch (error) {
      // Without this, later sends would await the same failed start; cleared, the next one tries
      // again.
      creation.current = undefined;
      toastFailure('Could not start the edit', error);
      return undefined;
    }
  }

  // Before there is a session the choice is only stored, and create reads it from there.
  function chooseModel(model: string, llmConnection?: string): void {
    setChoice({ model, llmConnection });
    const workspaceId = getWorkspaceId();
    if (sessionId && workspaceId)
      rpc('session.setModel', { sessionId, workspaceId, model, connection: llmConnection }).catch(
        (error: unknown) => toastFailure('Failed to change model', error),
      );
  }

  async function send(text: string, files: FileAttachment[] = []): Promise<void> {
    const workspaceId = getWorkspaceId();
    // Two quick sends share one session, or two agents would edit the same file.
    if (workspaceId) creation.current ??= create(workspaceId);
    // With no workspace and no earlier start this yields undefined, and the text goes back to the
    // draft.
    const id = await creation.current;
    const { prompt, badges } = buildEditRequestPrompt(context, text);
    if (id && (await sessionStore.sendMessage(id, prompt, { attachments: files, badges }))) return;
    void flushTyping();
    // Text typed in the meantime stays on top: if "b" was typed while "a" was refused, the draft
    // becomes "b", a line break, "a".
    setDraft((typedSince) => (typedSince ? `${typedSince}\n${text}` : text));
    setAttachments((addedSince) => [...files, ...addedSince]);
  }

  return { sessionId, choice, chooseModel, attachments, setAttachments, send };
}
