import { isAgentActive } from '@ostral/core/transcript/agent-state';
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { rpc } from '../bridge-client/requests';
import { ChatInputZone } from '../composer/chat-input-zone';
import type { ComposerSubmitHandler } from '../composer/composer-props';
import { useFocusZone } from '../keyboard/focus-zones';
import { PreviewPresentationContext } from '../rich-content/preview/preview-overlay';
import { sessionStore } from '../stores/session/session-store';
import { rendererErrorReporter } from '../telemetry/error-reporter';
import { NoiseFade } from '../ui/noise';
import { useLatest } from '../ui/use-latest';
import type { ToolDetailTarget } from '../viewers/tool-results/tool-detail-view';
import { ChatDisplay } from './chat-display';
import type { ChatViewProps } from './chat-view-props';
import { ChatToolOverlay } from './details/chat-tool-overlay';
import { ChatScroll } from './scroll/chat-scroll';
import { isWaitingForTask } from './transcript/entry-rules';
import { useTypeToFocus } from './use-type-to-focus';

const CHAT_COLUMN = 'relative flex h-full min-h-0 min-w-0 flex-1 flex-col';

async function backgroundTasks(sessionId: string): Promise<void> {
  try {
    const { success, error } = await rpc('session.backgroundTasks', { sessionId });
    if (!success) throw new Error(error);
  } catch (error) {
    rendererErrorReporter.reportError('Failed to background foreground tasks', error, {
      'error.type': 'background_tasks_failed',
    });
  }
}

/** The host's callbacks under identities that never change. What starts a turn also goes to the end of the chat. */
function useChatCallbacks(props: ChatViewProps, scroll: ChatScroll) {
  const latest = useLatest(props);
  return useMemo(
    () => ({
      submit(...message: Parameters<ComposerSubmitHandler>): void {
        scroll.scrollToBottom();
        latest.current.onSendMessage(...message);
      },
      send(text: string, skillSlugs?: string[]): void {
        scroll.scrollToBottom();
        latest.current.onSendMessage(text, undefined, skillSlugs);
      },
      retry(): void {
        scroll.scrollToBottom();
        latest.current.onRetryLastMessage?.();
      },
      fork: (uuid: string) => latest.current.onForkAssistantMessage?.(uuid),
      stop(silent: boolean): void {
        const { id, runtime } = latest.current.session;
        if (isAgentActive(runtime.sessionState)) void sessionStore.cancelProcessing(id, { silent });
      },
      background(): void {
        const { id, runtime } = latest.current.session;
        if (isAgentActive(runtime.sessionState)) void backgroundTasks(id);
      },
    }),
    [latest, scroll],
  );
}

/** Makes a chat the window's chat zone: it takes the focus for each new session, and any stray typing. */
function ChatFocusZone({ session, textareaRef, children }: ChatViewProps & { children: ReactNode }) {
  const { zoneRef, isFocused, focus } = useFocusZone({
    zoneId: 'chat',
    focusFirst() {
      // A question may stand in the input's place.
      const row = '[data-focus-zone="chat"] [data-question-row][tabindex="0"]';
      (textareaRef?.current ?? document.querySelector<HTMLElement>(row))?.focus();
    },
  });
  useTypeToFocus({ textareaRef, zoneRef, enabled: textareaRef !== undefined });
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      // Somebody who is stepping through the session list by keyboard stays in it, or in the name that they edit there.
      const ownRow = `[data-session-id="${CSS.escape(session.id)}"]`;
      const isInRow = document.activeElement?.matches(`${ownRow}:focus-visible, ${ownRow} input`);
      if (!isInRow) textareaRef?.current?.focus();
    });
    return () => cancelAnimationFrame(frame);
  }, [session.id, textareaRef]);
  return (
    <div
      ref={zoneRef}
      data-focus-zone="chat"
      className={CHAT_COLUMN}
      // The list of chats would otherwise take the keys again as soon as another one is listed.
      onFocusCapture={() => isFocused || focus({ intent: 'click' })}
    >
      {children}
    </div>
  );
}

/** One session's transcript above its composer. It holds no session data of its own. */
export function ChatView(props: ChatViewProps) {
  const {
    onSendMessage: _send,
    onRetryLastMessage,
    onForkAssistantMessage,
    messagesLoading,
    ...zone
  } = props;
  const [scroll] = useState(() => new ChatScroll());
  const callbacks = useChatCallbacks(props, scroll);
  const [composerHeight, setComposerHeight] = useState<number>();
  const [floatingHeight, setFloatingHeight] = useState(0);
  const [openedCall, setOpenedCall] = useState<ToolDetailTarget | null>(null);
  const { id: sessionId, entries, runtime } = zone.session;
  // A shortcut or a notification can lead to another chat, which the view of this one's call would cover.
  useEffect(() => () => setOpenedCall(null), [sessionId]);
  const isRunning = isAgentActive(runtime.sessionState);
  const canBackground = useMemo(() => isRunning && isWaitingForTask(entries), [isRunning, entries]);

  const column = (
    <>
      {composerHeight !== undefined && <NoiseFade height={16 + composerHeight / 2} className="opacity-30" />}
      <ChatDisplay
        session={zone.session}
        scroll={scroll}
        messagesLoading={messagesLoading}
        compactMode={zone.compactMode}
        coveredHeight={floatingHeight}
        onOpenToolDetails={setOpenedCall}
        onSendMessage={callbacks.send}
        onRetryLastMessage={onRetryLastMessage && callbacks.retry}
        onForkAssistantMessage={onForkAssistantMessage && callbacks.fork}
      />
      <ChatInputZone
        {...zone}
        onSubmit={callbacks.submit}
        onStop={callbacks.stop}
        onBackground={canBackground ? callbacks.background : undefined}
        onComposerHeightChange={setComposerHeight}
        onFloatingHeightChange={setFloatingHeight}
        onAnimatedHeightChange={scroll.handleAnimatedHeightChange}
      />
      <ChatToolOverlay sessionId={sessionId} target={openedCall} onClose={() => setOpenedCall(null)} />
    </>
  );
  // A compact chat floats above another screen, whose own chat keeps the zone and stays in sight behind a preview.
  return zone.compactMode ? (
    <PreviewPresentationContext value="modal">
      <div className={CHAT_COLUMN}>{column}</div>
    </PreviewPresentationContext>
  ) : (
    <ChatFocusZone {...props}>{column}</ChatFocusZone>
  );
}
