import { useLayoutEffect, useRef } from 'react';
import { ComposerDock } from '../composer/dock/composer-dock';
import { InputContainer } from '../composer/input-container';
import type { RichInputHandle } from '../composer/rich-input/rich-input-handle';
import { changeOpeningDraft, useOpeningChat } from '../stores/session/open-new-chat';
import { getSessionDisplayTitle } from '../stores/session/session-display-title';
import { PageHeader } from '../ui/page-header';

const changeInput = (input: string) => changeOpeningDraft({ input });

/** A new chat until it exists: a composer in which the user can begin. */
export function OpeningChat() {
  const { input, attachments } = useOpeningChat(({ draft }) => draft);
  const inputRef = useRef<RichInputHandle>(null);
  useLayoutEffect(() => inputRef.current?.focus(), []);
  return (
    <div className="absolute inset-0 flex flex-col justify-between">
      <PageHeader title={getSessionDisplayTitle({})} />
      <div className="mx-auto w-full max-w-210 px-4 pb-4">
        <ComposerDock>
          <InputContainer
            inputRef={inputRef}
            inputValue={input}
            onInputChange={changeInput}
            attachmentsValue={attachments}
            onAttachmentsChange={(files) => changeOpeningDraft({ attachments: files })}
            isEmptySession
            isOpening
            disableSend
          />
        </ComposerDock>
      </div>
    </div>
  );
}
