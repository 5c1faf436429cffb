import { isAgentActive } from '@ostral/core/transcript/agent-state';
import { useLayoutEffect, useMemo } from 'react';
import { PlatformActionsProvider, usePlatformActionsContext } from '../platform/platform-actions';
import { useConfig } from '../stores/data/data-hooks';
import type { ClientSession } from '../stores/session/reducer/client-session';
import { errorBoundaryReporter } from '../telemetry/error-reporter';
import { cn } from '../ui/cn';
import { ScrollPane } from '../ui/scroll-pane';
import { SectionErrorBoundary } from '../ui/section-error-boundary';
import { Spinner } from '../ui/spinner';
import { TailAuthRequests } from './cards/auth/auth-request-slots';
import { useAuthRequestPlacements } from './cards/auth/use-auth-request-placements';
import { EmptyChatHelpTip } from './cards/human/empty-chat-help-tip';
import { PendingWorkflowPicker } from './cards/workflows/workflow-picker-tool-card';
import type { ChatScroll } from './scroll/chat-scroll';
import { JumpToLatestButton } from './scroll/jump-to-latest-button';
import { withSessionFileActions } from './session-file-actions';
import { findRetryableErrorUuid } from './transcript/entry-rules';
import type { TranscriptHandlers } from './transcript/transcript-handlers';
import { buildTranscriptProjection } from './transcript/transcript-projection';
import { SlotContext, type TranscriptSlotContext } from './transcript/transcript-slot-context';
import { TranscriptView } from './transcript/transcript-view';

const BOUNDARY_ID = 'chat-display-messages';

/** The callbacks must keep their identity: a new one draws the whole transcript again. */
interface ChatDisplayProps
  extends Pick<TranscriptHandlers, 'onOpenToolDetails' | 'onForkAssistantMessage'>,
    Pick<TranscriptSlotContext, 'onRetryLastMessage' | 'onSendMessage'> {
  session: ClientSession;
  scroll: ChatScroll;
  messagesLoading?: boolean;
  compactMode?: boolean;
}

function Transcript({
  session,
  scroll,
  onRetryLastMessage,
  onSendMessage,
  onOpenToolDetails,
  onForkAssistantMessage,
}: ChatDisplayProps) {
  const { id: sessionId, workspaceId, entries, runtime } = session;
  const isRunning = isAgentActive(runtime.sessionState);
  const isStreaming = runtime.streaming !== null;
  const { stateRenderingItems } = useAuthRequestPlacements(sessionId);
  const projection = useMemo(
    () => buildTranscriptProjection({ entries, isRunning, isStreaming, stateRenderingItems }),
    [entries, isRunning, isStreaming, stateRenderingItems],
  );

  const retryableErrorUuid = onRetryLastMessage && !isRunning ? findRetryableErrorUuid(entries) : undefined;
  const slotContext = useMemo(
    () => ({ sessionId, workspaceId, retryableErrorUuid, onRetryLastMessage, onSendMessage }),
    [sessionId, workspaceId, retryableErrorUuid, onRetryLastMessage, onSendMessage],
  );
  const windowActions = usePlatformActionsContext();
  const actions = useMemo(() => withSessionFileActions(windowActions, sessionId), [windowActions, sessionId]);
  const toolCallsExpandedByDefault = useConfig().data?.toolCallsExpandedByDefault;

  useLayoutEffect(() => scroll.showEnd(), [scroll]);
  useLayoutEffect(() => scroll.keepThroughRedraw(), [scroll, projection]);

  return (
    <PlatformActionsProvider actions={actions}>
      <SlotContext value={slotContext}>
        <div data-agent={isRunning ? 'running' : 'idle'}>
          <TranscriptView
            projection={projection}
            streaming={runtime.streaming}
            toolCallsExpandedByDefault={toolCallsExpandedByDefault}
            onOpenUrl={actions.onOpenUrl}
            onOpenFile={actions.onOpenFile}
            onOpenToolDetails={onOpenToolDetails}
            onForkAssistantMessage={onForkAssistantMessage}
          />
          <TailAuthRequests />
          <PendingWorkflowPicker />
        </div>
      </SlotContext>
    </PlatformActionsProvider>
  );
}

function CompactEmptyHint() {
  return (
    <div className="pointer-events-none absolute inset-0 flex select-none flex-col items-center justify-center gap-1 text-center">
      <p className="font-medium">What would you like to change?</p>
      <p className="text-muted-foreground text-xs">Just describe it. I'll handle the rest</p>
    </div>
  );
}

/** The scrolling transcript of a chat, with its loading and empty states. */
export function ChatDisplay(props: ChatDisplayProps) {
  const { session, scroll, messagesLoading, compactMode } = props;
  const hasEntries = session.entries.length > 0;
  return (
    <div className="relative min-h-0 flex-1">
      <SectionErrorBoundary
        boundaryId={BOUNDARY_ID}
        title="Conversation view ran into a problem"
        description="Retry this chat pane to restore message rendering without interrupting the rest of the app."
        resetKeys={[session.id, compactMode, session.entries.length]}
        onError={errorBoundaryReporter(BOUNDARY_ID)}
      >
        <ScrollPane
          containedWidth
          viewportRef={scroll.viewportRef}
          className="mask-y-from-[calc(100%-32px)] h-full"
        >
          <section
            aria-label="Conversation"
            className={cn('mx-auto max-w-210 pt-2 pb-8', compactMode ? 'px-4' : 'px-8')}
          >
            {messagesLoading && !hasEntries ? (
              <div className="flex h-64 items-center justify-center text-muted-foreground">
                <Spinner />
              </div>
            ) : (
              <Transcript key={session.id} {...props} />
            )}
          </section>
        </ScrollPane>
        {!hasEntries && !messagesLoading && (compactMode ? <CompactEmptyHint /> : <EmptyChatHelpTip />)}
        <JumpToLatestButton scroll={scroll} />
      </SectionErrorBoundary>
    </div>
  );
}
