/*
 * Lets the user type into a new chat before that chat's own composer is mounted. PassingComposer
 * writes text and attachments into the draft of the OpeningChat object. Once the real chat mounts
 * with the same session id, useTakeOver ends the passing composer, moves caret and focus to the
 * real input and then announces the change with a window event. The two meet only through the
 * opening-chat store and one module-level input ref.
 */
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { createRef, type RefObject, useEffect, useLayoutEffect, useState } from 'react';
import type { ComposerSubmitHandler } from '../composer/composer-props';
import { ComposerDock } from '../composer/dock/composer-dock';
import { InputContainer } from '../composer/input-container';
import type { RichInputHandle } from '../composer/rich-input/rich-input-handle';
import { routedSessionId, useLocation } from '../routes/navigation';
import { useIntegrations, useResource } from '../stores/data/data-hooks';
import {
  DRAFT_TAKEN_OVER_EVENT,
  endPassingComposer,
  type OpeningChat,
  useOpeningChat,
} from '../stores/session/open-new-chat';
import { getSessionDisplayTitle } from '../stores/session/session-display-title';
import type { SessionDraft } from '../stores/session/session-state';
import { PageHeader } from '../ui/page-header';

/**
 * Module-wide because the composer that fills it and the chat that reads the caret are separate
 * components. It can point to one passing composer at a time.
 */
const passingInput = createRef<RichInputHandle>();

/** A chat's own composer goes on where the passing one was, between one key and the next. */
export function useTakeOver(sessionId: string, inputRef?: RefObject<RichInputHandle | null>): void {
  useLayoutEffect(() => {
    // A chat that is not the one being opened must leave the passing composer and the focus alone.
    if (useOpeningChat.getState().shown?.sessionId !== sessionId) return;
    endPassingComposer();
    // Read before the microtask, because React clears the ref when the passing composer unmounts.
    // An empty ref gives 0.
    const caret = passingInput.current?.selectionStart ?? 0;
    // It is hidden, and cannot take the focus, until the passing one is gone from the page.
    queueMicrotask(() => {
      inputRef?.current?.setSelectionRange(caret);
      inputRef?.current?.focus();
      // Sent last, when caret and focus have already moved, and sent even if no input ref was
      // given.
      window.dispatchEvent(new Event(DRAFT_TAKEN_OVER_EVENT));
    });
  }, [sessionId, inputRef]);
}

/**
 * The handlers write to the chat object and not to React state, so the draft lives as long as that
 * object and typing causes no render from here.
 */
function bindComposer(chat: OpeningChat) {
  const submit: ComposerSubmitHandler = (text, attachments, skillSlugs, options, badges) =>
    void chat.send(text, { attachments, skillSlugs, badges, ...options });
  return {
    onSubmit: submit,
    onInputChange(input: string) {
      // A copy with one field replaced: new text keeps the attachments, and new attachments keep
      // the text.
      chat.draft = { ...chat.draft, input };
    },
    onAttachmentsChange(attachments: SessionDraft['attachments']) {
      chat.draft = { ...chat.draft, attachments };
    },
    onLateAttachment: (file: FileAttachment) => chat.addAttachment(file),
  };
}

/** A new chat until its own composer is there: one in which the user can begin. */
export function PassingComposer({ chat }: { chat: OpeningChat }) {
  // Draft and handlers are taken from the chat at mount. Later edits go into chat.draft and do not
  // come back through this state.
  const [{ input, attachments }] = useState(chat.draft);
  const [handlers] = useState(() => bindComposer(chat));
  const { data: skills } = useResource('skills');
  const { data: integrations } = useIntegrations();
  // A layout effect runs before the browser paints, so the input has the focus by the time it is
  // seen.
  useLayoutEffect(() => passingInput.current?.focus(), []);
  // Leaving for another route ends the passing composer; a location change that still leads to
  // this session does not.
  useEffect(
    () =>
      useLocation.subscribe((location) => {
        if (routedSessionId(location) !== chat.sessionId) endPassingComposer();
      }),
    [chat],
  );
  return (
    <div className="absolute inset-0 flex flex-col justify-between">
      <PageHeader title={getSessionDisplayTitle({})} />
      <div className="mx-auto w-full max-w-210 px-4 pb-4">
        <ComposerDock>
          <InputContainer
            {...handlers}
            inputRef={passingInput}
            inputValue={input}
            attachmentsValue={attachments}
            isEmptySession
            skills={skills}
            integrations={integrations}
            isOpening
          />
        </ComposerDock>
      </div>
    </div>
  );
}
