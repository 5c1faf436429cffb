/*
 * Renders a small chat inside a popover, backed by a session that may not exist yet. The mini
 * session supplies the id, model choice, attachments and send function, while the session store
 * supplies the live entries and the processing state. That state steers the rest: while the agent
 * works the page behind is dimmed and the popover resists closing, and once it is idle the field
 * regains the focus and a finished answer can be applied. The draft and the isWorking ref belong
 * to the parent, which can thus outlive or inspect this body.
 */
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { findLastAnswer } from '@ostral/core/transcript/turns';
import { type RefObject, useEffect, useMemo, useRef } from 'react';
import { createPortal } from 'react-dom';
import { ChatView } from '../chat/chat-view';
import { useEscapeInterrupt } from '../composer/escape-interrupt';
import type { RichInputHandle } from '../composer/rich-input/rich-input-handle';
import { usePlatformActionsContext } from '../platform/platform-actions';
import { useSession } from '../stores/session/session-hooks';
import { sessionStore } from '../stores/session/session-store';
import { useActiveWorkspace } from '../stores/workspace/workspace-hooks';
import { Button } from '../ui/button';
import { cn } from '../ui/cn';
import { isFocusFree } from '../ui/focus-rest';
import { EditPopoverFrame } from './edit-popover-frame';
import { extractFencedBody } from './extract-fenced-body';
import { placeholderSession } from './placeholder-session';
import { type MiniSessionOptions, useMiniSession } from './use-mini-session';

/**
 * Used as a list when the caller gives no placeholder of its own.
 */
const EDIT_POPOVER_PLACEHOLDERS = [
  'Just tell me what to change',
  'Describe the update',
  'What should I modify?',
];

/**
 * The inherited options are passed on whole to useMiniSession; the fields added here concern the
 * frame, the buttons and the link to the parent.
 */
export interface EditPopoverBodyProps extends MiniSessionOptions {
  width?: number;
  side?: 'top' | 'right' | 'bottom' | 'left';
  align?: 'start' | 'center' | 'end';
  overridePlaceholder?: string;
  /** Offers a button that opens the file in the system's editor instead. */
  secondaryAction?: { label: string; filePath: string };
  applyAssistantResultLabel?: string;
  /** Offers a button that hands over the agent's last answer. */
  onApplyAssistantResult?: (text: string) => void;
  draft: string;
  /**
   * Written by this component and read by the parent. As a ref it can be checked at any moment
   * without causing a redraw.
   */
  isWorking: RefObject<boolean>;
}

export function EditPopoverBody({
  width = 400,
  side = 'bottom',
  align = 'end',
  overridePlaceholder,
  secondaryAction,
  applyAssistantResultLabel = 'Apply',
  onApplyAssistantResult,
  draft,
  isWorking,
  ...options
}: EditPopoverBodyProps) {
  // Called before the session is looked up, because it supplies the id, which has no session
  // behind it until one is created.
  const mini = useMiniSession(options);
  const textareaRef = useRef<RichInputHandle>(null);
  const { onOpenFileExternal } = usePlatformActionsContext();
  const workspace = useActiveWorkspace();
  const placeholder = useMemo(() => placeholderSession(workspace), [workspace]);
  // Until the store has a session, the placeholder stands in with the connection currently chosen,
  // so the chat view gets a complete session from the first render.
  const session = useSession(mini.sessionId) ?? { ...placeholder, llmConnection: mini.choice.llmConnection };
  const { handleEscapePress } = useEscapeInterrupt();
  const isProcessing = session.runtime.sessionState !== 'idle';
  useEffect(() => {
    // Updated in an effect, so the parent sees the new value only after the render is committed.
    isWorking.current = isProcessing;
    // The field was away while the agent worked. What is typed next belongs to it, not to the chat behind.
    if (!isProcessing && isFocusFree()) textareaRef.current?.focus();
    // Runs before each new value is written and on unmount, so a popover removed in the middle of
    // work does not leave the ref at true.
    return () => {
      isWorking.current = false;
    };
  }, [isWorking, isProcessing]);
  // Withheld during processing, so the apply button cannot hand over an answer from before the
  // current request.
  const answer = isProcessing ? undefined : findLastAnswer(session.entries);
  // An answer with a fenced block yields only the block's body. An empty result is falsy and hides
  // the apply button.
  const result = answer ? extractFencedBody(visibleSessionEntryText(answer)) : null;

  /** While the agent works the popover stays open, and says how to stop it. Answers whether this is the second try. */
  function holdOpen(event: Event): boolean {
    // When idle the event keeps its default, so Escape or a click outside closes the popover as
    // usual.
    if (!isProcessing) return false;
    event.preventDefault();
    // Holding Escape down sends repeated key events. These still keep the popover open but do not
    // count as another try, so one long press cannot cancel the work.
    const isHeld = event instanceof KeyboardEvent && event.repeat;
    // Only the Escape handler uses this answer, to cancel processing. A click outside reaches
    // handleEscapePress too, but its answer is dropped, so a click never cancels.
    return !isHeld && handleEscapePress();
  }

  return (
    <>
      {createPortal(
        <div
          className={cn(
            'pointer-events-none fixed inset-0 z-panel bg-black/5 transition-opacity duration-500',
            !isProcessing && 'opacity-0',
          )}
        />,
        document.body,
      )}
      <EditPopoverFrame
        aria-label={options.context.label}
        width={width}
        side={side}
        align={align}
        onOpenAutoFocus={(event) => {
          // Stops the frame's own choice of first focus, so that the next line can put the cursor
          // in the text field.
          event.preventDefault();
          textareaRef.current?.focus();
        }}
        onEscapeKeyDown={(event) => holdOpen(event) && void sessionStore.cancelProcessing(session.id)}
        onInteractOutside={holdOpen}
        // The menu that opened the popover returns the focus to its own trigger as it closes.
        onFocusOutside={(event) => event.preventDefault()}
      >
        <div className="flex min-h-0 flex-1 flex-col">
          <ChatView
            compactMode
            session={session}
            textareaRef={textareaRef}
            placeholder={overridePlaceholder ?? EDIT_POPOVER_PLACEHOLDERS}
            currentModel={mini.choice.model}
            connectionFixed={session.entries.length > 0}
            onModelChange={mini.chooseModel}
            inputValue={draft}
            onInputChange={options.setDraft}
            attachmentsValue={mini.attachments}
            onAttachmentsChange={mini.setAttachments}
            onSendMessage={(text, attachments) => void mini.send(text, attachments)}
            onRespondToUserInput={sessionStore.respondToUserInput}
            onRespondToPermissionRequest={sessionStore.respondToPermissionRequest}
            onContinueBrowserWaitForUser={sessionStore.continueBrowserWaitForUser}
            onOpenBrowserWaitChromeTab={sessionStore.openBrowserWaitChromeTab}
          />
        </div>
        {secondaryAction && (
          <Button
            variant="ghost"
            size="xs"
            className="mx-3 mb-2 self-start text-muted-foreground"
            onClick={() => onOpenFileExternal?.(secondaryAction.filePath)}
          >
            {secondaryAction.label}
          </Button>
        )}
        {onApplyAssistantResult && result && (
          <div className="flex shrink-0 justify-end border-t px-3 py-2">
            <Button size="sm" onClick={() => onApplyAssistantResult(result)}>
              {applyAssistantResultLabel}
            </Button>
          </div>
        )}
      </EditPopoverFrame>
    </>
  );
}
