/*
 * Composes the whole column: the header, the session list in the flexible middle, and a fixed
 * group below it. The session store decides whether the middle shows the list, an error or a
 * spinner, while the filter state and its callbacks come from the parent and are split between
 * header and list. An error boundary surrounds only the middle, so a crash in the list leaves the
 * header, navigation and settings usable.
 */
import { memo } from 'react';
import { SidebarHeartbeatCompanion } from '../heartbeat/sidebar/sidebar-heartbeat-companion';
import { LiveChatInviteCard } from '../help/live-chat-invite-card';
import { sessionFilterKey } from '../session-list/session-filter';
import { SessionList } from '../session-list/session-list';
import type { SessionFilterState } from '../session-list/use-session-filter';
import { useSessionStore } from '../stores/session/session-state';
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';
import { workspaceStore } from '../stores/workspace/workspace-store';
import { errorBoundaryReporter } from '../telemetry/error-reporter';
import { ErrorState } from '../ui/error-state';
import { SectionErrorBoundary } from '../ui/section-error-boundary';
import { Spinner } from '../ui/spinner';
import { SidebarFavorites } from './pins/sidebar-favorites';
import { SidebarContainer } from './sidebar-container';
import { SidebarFooter } from './sidebar-footer';
import { SidebarHeader } from './sidebar-header';
import { UpdateReadyCard } from './update-ready-card';

interface SidebarProps {
  isShown: boolean;
  /**
   * One source for both header and list: a filter picked in the header comes back here as new
   * filteredSessionMetas.
   */
  sessions: SessionFilterState;
  onFocusChatInput: () => void;
}

/**
 * Takes no props, so the memo spares this group every render that Sidebar does for a changed
 * session list. Its parts read what they need from their own hooks; passing changing props through
 * here would undo that.
 */
const BelowSessionList = memo(function BelowSessionList() {
  return (
    <>
      {/* Where the zoom leaves the window very low, the session list needs its room. */}
      <div className="[@media(height<360px)]:hidden">
        <SidebarHeartbeatCompanion />
      </div>
      <SidebarFavorites />
      <UpdateReadyCard />
      <LiveChatInviteCard />
      <SidebarFooter />
    </>
  );
});

export function Sidebar({ isShown, sessions, onFocusChatInput }: SidebarProps) {
  // Hydrated is tested before failed, so loaded sessions stay on screen even if the failure flag
  // is set too. With neither flag set, loading is still under way and the spinner shows.
  const isHydrated = useSessionStore((state) => state.isHydrated);
  const hydrationFailed = useSessionStore((state) => state.hydrationFailed);
  const workspaceId = useActiveWorkspaceId();
  // Another workspace or filter starts the list afresh: its first page, its scroll position, and any error.
  const listKey = `${workspaceId}/${sessionFilterKey(sessions.sessionFilter)}`;

  // Hiding the column passes isShown on and unmounts nothing, so the list keeps its state. The key
  // sits on the boundary rather than on the list, since a caught error lives in the boundary and
  // only a remount clears it. Retry selects the current workspace again and does nothing without
  // one.
  return (
    <SidebarContainer isShown={isShown}>
      <SidebarHeader
        sessionFilter={sessions.sessionFilter}
        sessionGroupBy={sessions.sessionGroupBy}
        onFilterChange={sessions.navigateToFilteredSessions}
        onGroupByChange={sessions.setSessionGroupBy}
      />
      <div className="flex min-h-0 flex-1 flex-col overflow-hidden">
        <SectionErrorBoundary
          key={listKey}
          boundaryId="session-list"
          title="Session sidebar ran into a problem"
          description="Retry the sidebar to restore your sessions list while the rest of the app stays available."
          onError={errorBoundaryReporter('session-list')}
        >
          {isHydrated ? (
            <SessionList
              items={sessions.filteredSessionMetas}
              currentFilter={sessions.sessionFilter}
              groupBy={sessions.sessionGroupBy}
              onArchive={sessions.handleArchiveSession}
              onFocusChatInput={onFocusChatInput}
            />
          ) : hydrationFailed ? (
            <ErrorState
              // The companion's card leaves little room above it.
              className="py-1"
              title="Could not load your sessions"
              onRetry={() => workspaceId && void workspaceStore.select(workspaceId)}
            />
          ) : (
            <Spinner className="m-auto text-muted-foreground" />
          )}
        </SectionErrorBoundary>
      </div>
      <BelowSessionList />
    </SidebarContainer>
  );
}
