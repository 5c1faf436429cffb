/*
 * Joins the parts of free-text input around one `draft`: typing, inline menus, dictation, attached
 * files and text inserted from outside. A key press is first turned into an action, and one that
 * sends goes through `submit`, which lets dictation finish, then `sendDraft`, which waits for
 * files still being read, and then `send`, which hands the draft to the owner. Changes made for
 * the user go through `editInput`, so that the caret moves with the text. The owner is also told
 * whether the user has begun something.
 */
import { buildAppMentionItems } from '@ostral/core/mentions/app-mention-items';
import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { isOverlayOpen } from '../keyboard/is-overlay-open';
import { useStops } from '../stores/session/session-messaging';
import { appToast } from '../ui/app-toast';
import { ownsEscape } from '../ui/owns-escape';
import { AttachmentStrip } from './attachments/attachment-strip';
import { useComposerAttachments } from './attachments/use-composer-attachments';
import { ComposerFrame } from './composer-frame';
import type { FreeformInputProps, SubmitOptions } from './composer-props';
import { describeInlineMenu, InlineMenu } from './menus/inline-menu';
import { useComposerInlineMenus } from './menus/use-composer-inline-menus';
import { RichInput } from './rich-input/rich-input';
import type { RichInputHandle } from './rich-input/rich-input-handle';
import { resolveComposerKeyAction } from './state/composer-key-action';
import { createComposerSubmit } from './state/composer-submit';
import { applyInputTransforms } from './state/input-transforms';
import { useComposerDictation } from './state/use-composer-dictation';
import { useComposerExternalInput } from './state/use-composer-external-input';
import { useComposerSettings } from './state/use-composer-settings';
import { useComposerState } from './state/use-composer-state';
import { unsentNotice, useSendWhenRead } from './state/use-send-when-read';
import { useStablePlaceholder } from './state/use-stable-placeholder';
import { ComposerToolbar } from './toolbar/composer-toolbar';

/** The free-text composer. Key it by session: what is typed is reported to the owner it was mounted for. */
export function FreeformInput(props: FreeformInputProps) {
  const { disabled = false, integrations, skills = [], labels = [], renderAddLabelPopover } = props;
  const ownInputRef = useRef<RichInputHandle>(null);
  const inputRef = props.inputRef ?? ownInputRef;
  const placeholder = useStablePlaceholder(props.placeholder);
  const settings = useComposerSettings(props.workspaceId);
  const draft = useComposerState(props);
  const appItems = useMemo(() => buildAppMentionItems(integrations ?? []), [integrations]);
  // The default text is empty for a label without a name; the name "bug" gives "Add new label
  // bug".
  const [labelPopover, setLabelPopover] = useState({ open: false, defaultValue: '' });
  /** An input method hands over a word only once it is finished. */
  const [isComposing, setComposing] = useState(false);
  const { workspaceRootPath, sendMessageKey } = settings;

  const focusInput = () => inputRef.current?.focus();
  const files = useComposerAttachments(disabled, draft, focusInput, props.sessionId);

  /** Changes the text on the user's behalf. They go on at `caret`, unless they write elsewhere by now. */
  function editInput(text: string, caret: number): void {
    // `caret` counts in the new text although the field still holds the old one here, so it may
    // lie past the present end.
    inputRef.current?.setSelectionRange(caret);
    draft.setInput(text);
  }

  // Without a workspace folder or a popover to render, `onAddLabel` is undefined, since opening
  // the popover would then show nothing.
  const menus = useComposerInlineMenus({
    inputRef,
    input: draft.input,
    appItems,
    labels,
    skills,
    currentLabel: props.currentLabel,
    editInput,
    onBadgeCreated: draft.addBadge,
    onLabelSelect: props.onLabelSelect,
    onAddLabel:
      workspaceRootPath && renderAddLabelPopover
        ? (name) => setLabelPopover({ open: true, defaultValue: name && `Add new label ${name}` })
        : undefined,
  });
  // Gets `sendDraft` and not `submit`, which would ask dictation again whether words are still to
  // come. The function declaration is hoisted, so it can be used above its place.
  const dictation = useComposerDictation({
    composer: props,
    settings,
    draft,
    inputRef,
    editInput,
    submit: sendDraft,
  });

  // The selector gives a boolean, so a change from one busy phase to another does not by itself
  // render the composer again.
  const isDictating = useStore(dictation.store, ({ phase }) => phase !== 'idle');
  // Dictation counts before its first word has arrived, while spaces alone count as empty.
  const hasContent = isDictating || draft.input.trim() !== '' || draft.attachments.length > 0;
  // An unfinished word and an open label popover are not in the draft yet, but the user is in the
  // middle of them all the same.
  const isBegun = hasContent || isComposing || labelPopover.open;
  const { onBegunChange } = props;
  // At once, since a question may come with the next letter.
  useLayoutEffect(() => {
    onBegunChange?.(isBegun);
    // Runs on unmounting and before each new report, so the owner is not left with true for a
    // field that is gone. A change from false to true is reported as false, then true.
    return () => onBegunChange?.(false);
  }, [isBegun, onBegunChange]);

  function send(options?: SubmitOptions): boolean {
    const submitDraft = createComposerSubmit({
      draft,
      isRefused: disabled,
      skills,
      appItems,
      prepareForSubmit: dictation.cancel,
      onSubmit: props.onSubmit,
    });
    const isSent = submitDraft(options);
    if (isSent) {
      menus.close();
      appToast.dismiss(unsentNotice(props.sessionId));
    }
    return isSent;
  }

  // More may be being said by then.
  const sendWhenRead = useSendWhenRead(
    draft,
    files.loadingCount,
    (options) => isDictating || send(options),
    props.sessionId,
  );
  // The unsubscribe function goes back to React as the cleanup, so a new `dictation` replaces the
  // old listener.
  useEffect(() => useStops.subscribe(dictation.callOffSend), [dictation]);

  /** A message goes once its words and files are in it. */
  function submit(options?: SubmitOptions): void {
    focusInput();
    // A true answer means dictation has taken the message on and sends it through `sendDraft`
    // later; without options it is passed on as `next`.
    if (!dictation.sendWhenSaid(options?.priority ?? 'next')) sendDraft(options);
  }

  function sendDraft(options?: SubmitOptions): void {
    // A file that is still being read would otherwise end up on the next message.
    if (files.loadingCount > 0) sendWhenRead(options);
    else send(options);
  }

  useComposerExternalInput({
    onInsertText(text) {
      focusInput();
      // The inserted text replaces the whole draft, and the caret goes behind its last character.
      editInput(text, text.length);
    },
    onFocusInput: focusInput,
    onPasteFiles: (pasted) => files.attachFiles(pasted, 'windowPaste'),
    // The menu that was open over it is offered again.
    onDraftTakenOver: () =>
      menus.handleInputChange(draft.input, inputRef.current?.selectionStart ?? draft.input.length),
  });

  function handleChange(typed: string, typedCaret: number, isTyped: boolean): void {
    // The message is being changed again, so a send that waits for dictation no longer holds.
    dictation.callOffSend();
    // Compared with the value before this change: from empty to "h" the first letter is new, from
    // "h" to "he" it is not, and capitalisation is not asked for.
    const isFirstLetter = typed[0] !== draft.currentInputValueRef.current[0];
    const { text, caret } = isTyped
      ? applyInputTransforms(typed, typedCaret, settings.autoCapitalisation && isFirstLetter)
      : { text: typed, caret: typedCaret };
    menus.handleInputChange(text, caret);
    // The caret is set only if a transform changed the text; otherwise it stays where the typing
    // left it.
    if (text === typed) draft.setInput(text);
    else editInput(text, caret);
  }

  function handleKeyDown(event: KeyboardEvent): void {
    const { key, shiftKey, metaKey, ctrlKey, isComposing } = event.nativeEvent;
    // An open menu with no selected row counts as 0 rows, and the absence of a menu is passed on
    // as it is, so the two can be told apart.
    const action = resolveComposerKeyAction({
      key,
      shiftKey,
      metaKey,
      ctrlKey,
      isComposing,
      sendMessageKey,
      menuRowCount: menus.menu && (menus.menu.selectedIndex < 0 ? 0 : menus.menu.rows.length),
    });
    if (action === 'none') return;
    if (action === 'blur-if-no-overlay') {
      if (!isOverlayOpen()) inputRef.current?.blur();
      return;
    }
    event.preventDefault();
    if (action === 'close-inline-menu') menus.close();
    else submit(action === 'submit-now' ? { priority: 'now' } : undefined);
  }

  return (
    <ComposerFrame
      unstyled={props.unstyled}
      hasFiles={draft.attachments.length + files.loadingCount > 0}
      isDictating={isDictating}
      isDraggingOver={files.isDraggingOver}
      dragHandlers={files.dragHandlers}
      onSubmit={submit}
    >
      {menus.menu && <InlineMenu key={menus.menu.label} {...menus.menu} />}
      {workspaceRootPath &&
        renderAddLabelPopover?.({
          ...labelPopover,
          onOpenChange: (open) => setLabelPopover((current) => ({ ...current, open })),
          workspaceRootPath,
          trigger: <span aria-hidden className="absolute top-0 left-0 size-0" />,
        })}
      <AttachmentStrip
        attachments={draft.attachments}
        loadingCount={files.loadingCount}
        disabled={disabled}
        onRemove={files.handleRemoveAttachment}
      />
      {!(props.compactMode && props.isProcessing) && (
        <RichInput
          ref={inputRef}
          aria-label="Message"
          data-tutorial="chat-input"
          className="min-h-16 overflow-y-auto px-4 pt-3.5 pb-1 text-base/5"
          // In a low window, a long text leaves room for what waits above it, and for the buttons below.
          style={{
            maxHeight: `min(${settings.inputMaxHeight}px, var(--composer-scroll-room, calc(100vh - 19rem)))`,
          }}
          value={draft.input}
          badges={draft.badges}
          placeholder={placeholder}
          disabled={disabled}
          spellCheck={settings.spellCheck}
          onChange={handleChange}
          onBadgeUnwrap={draft.removeBadge}
          onKeyDown={handleKeyDown}
          onCompositionStartCapture={() => setComposing(true)}
          onCompositionEndCapture={() => setComposing(false)}
          onBlur={() => {
            menus.close();
            draft.flushInput();
          }}
          {...files.pasteOutlets}
          {...(menus.menu && { ...ownsEscape, ...describeInlineMenu(menus.menu) })}
        />
      )}
      <ComposerToolbar
        composer={props}
        dictation={dictation}
        attachmentCount={draft.attachments.length}
        hasContent={hasContent || isComposing}
        onAttachClick={files.handleAttachClick}
      />
    </ComposerFrame>
  );
}
