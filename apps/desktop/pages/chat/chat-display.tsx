/*
 * Puts a chat's transcript into a scroll pane, with a spinner while nothing has loaded and a hint
 * when the chat is empty. Session state is turned into a memoized projection, which the transcript
 * view draws, while slot context and platform actions reach the cards inside by way of providers.
 * A long chat may first show only its newest entries and later the whole, and the scroll object
 * keeps the reader's place through that change. Its calls therefore have a fixed order around each
 * redraw.
 */
import { isAgentActive } from '@ostral/core/transcript/agent-state';
import { findRetryableTurn } from '@ostral/core/transcript/turns';
import { memo, useLayoutEffect, useMemo, useState } from 'react';
import { PlatformActionsProvider, usePlatformActionsContext } from '../platform/platform-actions';
import { drawTextsInView } from '../rich-content/markdown/far-text';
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
import { ChatAnnouncer } from './chat-announcer';
import type { ChatScroll } from './scroll/chat-scroll';
import { JumpToLatestButton } from './scroll/jump-to-latest-button';
import { withSessionFileActions } from './session-file-actions';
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
  /** How much of the pane's bottom lies under floating cards. The transcript ends above them. */
  coveredHeight?: number;
}

/**
 * While `newestEntries` is set it stands in for the full list, so code that asks what is on the
 * screen must go through here.
 */
const shownEntriesOf = ({ entries, newestEntries }: ClientSession) => newestEntries ?? entries;

/**
 * Is drawn for a chat without entries too, once loading is over, so that sign-in requests and a
 * pending workflow offer can still appear.
 */
function Transcript({
  session,
  scroll,
  onRetryLastMessage,
  onSendMessage,
  onOpenToolDetails,
  onForkAssistantMessage,
}: ChatDisplayProps) {
  const { id: sessionId, workspaceId, runtime } = session;
  const entries = shownEntriesOf(session);
  const isRunning = isAgentActive(runtime.sessionState);
  // Only whether something streams goes into the projection. New streamed text alone leaves this
  // flag as it is and does not rebuild the rows.
  const isStreaming = runtime.streaming !== null;
  const { backgroundTasks } = runtime;
  const { stateRenderingItems } = useAuthRequestPlacements(sessionId);
  const projection = useMemo(
    () =>
      buildTranscriptProjection({ entries, isRunning, isStreaming, backgroundTasks, stateRenderingItems }),
    [entries, isRunning, isStreaming, backgroundTasks, stateRenderingItems],
  );

  // Stays undefined while the agent runs or when no retry callback was given, so no entry is
  // marked as one to retry.
  const retryableUuid = useMemo(
    () => (onRetryLastMessage && !isRunning ? findRetryableTurn(entries)?.setback?.uuid : undefined),
    [onRetryLastMessage, isRunning, entries],
  );
  // A fresh object on each render would redraw all that reads this context.
  const slotContext = useMemo(
    () => ({ sessionId, workspaceId, retryableUuid, onRetryLastMessage, onSendMessage }),
    [sessionId, workspaceId, retryableUuid, onRetryLastMessage, onSendMessage],
  );
  const windowActions = usePlatformActionsContext();
  // Binds file actions to this session. The result goes to the provider for the cards and, in
  // part, straight to the transcript view.
  const actions = useMemo(() => withSessionFileActions(windowActions, sessionId), [windowActions, sessionId]);
  const toolCallsExpandedByDefault = useConfig().data?.toolCallsExpandedByDefault;

  const isEnd = session.newestEntries !== undefined;
  // State keeps the value of the first render: the number of rows when the chat opened with its
  // newest entries, or 0 when it opened whole. If it opened with 40 rows and grows to 300, this
  // stays 40.
  const [endLength] = useState(isEnd ? projection.renderItems.length : 0);
  // True only once the whole transcript is there and the reader has left the bottom. The rows they
  // may be looking at are then among the 40 of that example, which are passed on as `drawnAtOnce`;
  // otherwise 0 is passed. The state is read without subscribing, so scrolling alone causes no
  // render here.
  const mayBeReadingEnd = !isEnd && !scroll.stickToBottom.getState();

  // Runs during render, while the page still holds the old rows. The layout effects below run
  // after the new rows are in place but before the browser paints, so a corrected position shows
  // no jump. Moving this call into an effect would come too late to see the old layout.
  scroll.prepareRedraw();
  // Runs on mount and not for later rows, which would pull a reader back to the end.
  useLayoutEffect(() => scroll.showEnd(), [scroll]);
  useLayoutEffect(() => scroll.keepThroughRedraw(), [scroll, projection]);
  // Stays after the two scroll effects, because effects run in the order written and what is in
  // view depends on the position they leave.
  useLayoutEffect(drawTextsInView, [projection]);

  return (
    <PlatformActionsProvider actions={actions}>
      <SlotContext value={slotContext}>
        <div data-agent={isRunning ? 'running' : 'idle'}>
          <TranscriptView
            // The whole transcript starts afresh from its end, or all its older rows would be drawn at once.
            key={isEnd ? 'end' : 'whole'}
            projection={projection}
            drawnAtOnce={mayBeReadingEnd ? endLength : 0}
            onOlderRowsDrawn={scroll.stayInPlace}
            onLeave={isEnd ? scroll.holdPlace : undefined}
            sessionId={sessionId}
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

/**
 * Lies over the pane but lets clicks through to what is beneath.
 */
function CompactEmptyHint() {
  return (
    <div className="pointer-events-none absolute inset-0 flex select-none flex-col items-center justify-center gap-1 text-center">
      <p className="font-medium">What would you like to change?</p>
      <p className="text-muted-foreground text-xs">Just describe it. I'll handle the rest</p>
    </div>
  );
}

/** The scrolling transcript of a chat, with its loading and empty states. */
export const ChatDisplay = memo(function ChatDisplay(props: ChatDisplayProps) {
  const { session, scroll, messagesLoading, compactMode, coveredHeight = 0 } = props;
  // Entries that are already there win over the loading flag: the spinner needs both loading and
  // an empty list, so a reload does not blank a chat that can be read.
  const hasEntries = shownEntriesOf(session).length > 0;
  // The transcript and the announcer are keyed by session, so a switch of chats starts their state
  // anew: the row count, the first scroll to the end and the record of what was announced. The
  // announcer also waits for loading to end, as it takes what it finds on mount for old news. The
  // covered height counts twice, as a spacer below the rows and as the lift of the jump button.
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
          focusable
          viewportRef={scroll.viewportRef}
          className={cn('h-full', compactMode ? 'mask-y-from-[calc(100%-32px)]' : 'fade-edges-into-paper')}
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
            <div style={{ height: coveredHeight }} />
          </section>
        </ScrollPane>
        {!hasEntries && !messagesLoading && (compactMode ? <CompactEmptyHint /> : <EmptyChatHelpTip />)}
        {!messagesLoading && !compactMode && <ChatAnnouncer key={session.id} session={session} />}
        <JumpToLatestButton scroll={scroll} raisedBy={coveredHeight} />
      </SectionErrorBoundary>
    </div>
  );
});
