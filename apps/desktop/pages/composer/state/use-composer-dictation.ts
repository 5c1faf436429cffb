import type { RefObject } from 'react';
import { insertDictatedText } from '../../dictation/insert-dictated-text';
import { type Dictation, useDictation } from '../../dictation/use-dictation';
import type { FreeformInputProps, SubmitOptions } from '../composer-props';
import type { RichInputHandle } from '../rich-input/rich-input-handle';
import type { useComposerSettings } from './use-composer-settings';
import type { ComposerState } from './use-composer-state';

interface ComposerDictationOptions {
  composer: FreeformInputProps;
  settings: ReturnType<typeof useComposerSettings>;
  draft: ComposerState;
  inputRef: RefObject<RichInputHandle | null>;
  editInput: (text: string, caret: number) => void;
  /** Sends the draft as it is. */
  submit: (options?: SubmitOptions) => void;
}

/** Dictation into the draft, at the caret. */
export function useComposerDictation({
  composer,
  settings,
  draft,
  inputRef,
  editInput,
  submit,
}: ComposerDictationOptions): Dictation {
  function caret(): number {
    const input = inputRef.current;
    return input && input.element === document.activeElement
      ? input.selectionStart
      : draft.currentInputValueRef.current.length;
  }

  return useDictation({
    isEnabled:
      settings.dictationGatewayConfigured !== false &&
      !composer.disabled &&
      Boolean(composer.compactMode || composer.sessionId),
    shortcut: settings.dictationShortcut,
    isGatewayConfigured: settings.dictationGatewayConfigured,
    sessionId: composer.sessionId,
    workspaceId: composer.workspaceId,
    onStart() {
      const position = caret();
      inputRef.current?.focus();
      inputRef.current?.setSelectionRange(position);
    },
    onTranscript(transcript, send) {
      // The input may be another chat's by now, and the draft may have gone on without this composer.
      if (!draft.isShownRef.current && composer.onLateInput)
        return composer.onLateInput(
          (input) => insertDictatedText(input, transcript, input.length)?.text ?? input,
        );
      const text = draft.currentInputValueRef.current;
      // The start has put the caret where the words belong. A click elsewhere, as on "Retry", does not move it.
      const inserted = insertDictatedText(text, transcript, inputRef.current?.selectionStart ?? text.length);
      if (!inserted) return;
      editInput(inserted.text, inserted.cursor);
      draft.flushInput();
      if (send) submit(send === 'now' ? { priority: send } : undefined);
    },
  });
}
