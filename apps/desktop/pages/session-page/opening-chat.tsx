import { useLayoutEffect, useRef } from 'react';
import type { ComposerSubmitHandler } from '../composer/composer-props';
import { ComposerDock } from '../composer/dock/composer-dock';
import { InputContainer } from '../composer/input-container';
import type { RichInputHandle } from '../composer/rich-input/rich-input-handle';
import { useIntegrations, useResource } from '../stores/data/data-hooks';
import {
  changeOpeningAttachments,
  changeOpeningDraft,
  sendOnceOpen,
  useOpeningChat,
} from '../stores/session/open-new-chat';
import { getSessionDisplayTitle } from '../stores/session/session-display-title';
import { PageHeader } from '../ui/page-header';

const changeInput = (input: string) => changeOpeningDraft({ input });
const submit: ComposerSubmitHandler = (text, attachments, skillSlugs, options, badges) =>
  sendOnceOpen(text, { attachments, skillSlugs, badges, ...options });

/** A new chat until it exists: a composer in which the user can begin. */
export function OpeningChat() {
  const { input, attachments } = useOpeningChat(({ draft }) => draft);
  const { data: skills } = useResource('skills');
  const { data: integrations } = useIntegrations();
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
            onAttachmentsChange={changeOpeningAttachments}
            isEmptySession
            skills={skills}
            integrations={integrations}
            onSubmit={submit}
            isOpening
          />
        </ComposerDock>
      </div>
    </div>
  );
}
