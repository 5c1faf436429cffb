import { Plus, Search } from 'lucide-react';
import { UpdateReadyCard } from '../app/banners/update-ready-card';
import { SidebarHeartbeatCompanion } from '../heartbeat/sidebar/sidebar-heartbeat-companion';
import { LiveChatInviteCard } from '../help/live-chat-invite-card';
import { useActionRegistry } from '../keyboard/action-registry-provider';
import { sessionFilterKey } from '../session-list/session-filter';
import { SessionList } from '../session-list/session-list';
import type { SessionFilterState } from '../session-list/use-session-filter';
import { useSessionStore } from '../stores/session/session-state';
import { sessionStore } from '../stores/session/session-store';
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';
import { errorBoundaryReporter } from '../telemetry/error-reporter';
import { IconButton } from '../ui/icon-button';
import { SectionErrorBoundary } from '../ui/section-error-boundary';
import { Spinner } from '../ui/spinner';
import { WithTooltip } from '../ui/tooltip';
import { SidebarFavorites } from './pins/sidebar-favorites';
import { SessionFilterMenu } from './session-filter-menu';
import { SidebarContainer } from './sidebar-container';
import { SidebarFooter } from './sidebar-footer';
import { SidebarRow } from './sidebar-row';

interface SidebarProps {
  isShown: boolean;
  sessions: SessionFilterState;
  onFocusChatInput: () => void;
}

export function Sidebar({ isShown, sessions, onFocusChatInput }: SidebarProps) {
  const { execute, getHotkeyDisplay } = useActionRegistry();
  const isHydrated = useSessionStore((state) => state.isHydrated);
  // Another workspace or filter starts the list afresh: its first page, its scroll position, and any error.
  const listKey = `${useActiveWorkspaceId()}/${sessionFilterKey(sessions.sessionFilter)}`;

  return (
    <SidebarContainer isShown={isShown}>
      <div className="titlebar-drag flex h-12.5 shrink-0 items-center justify-end gap-1 px-3">
        <IconButton
          size="sm"
          label="Search"
          shortcut={getHotkeyDisplay('app.commandPalette')}
          onClick={() => execute('app.commandPalette')}
        >
          <Search className="size-4" />
        </IconButton>
        <SessionFilterMenu
          sessionFilter={sessions.sessionFilter}
          sessionGroupBy={sessions.sessionGroupBy}
          onFilterChange={sessions.navigateToFilteredSessions}
          onGroupByChange={sessions.setSessionGroupBy}
        />
      </div>
      <div className="shrink-0 px-2 pb-2">
        <WithTooltip content="New Session" shortcut={getHotkeyDisplay('app.newChat')} side="right">
          <SidebarRow
            data-tutorial="new-chat-button"
            className="rounded-lg bg-card font-medium text-foreground shadow-minimal"
            onClick={() => void sessionStore.openNewChat()}
          >
            <Plus />
            New Session
          </SidebarRow>
        </WithTooltip>
      </div>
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
          ) : (
            <Spinner className="m-auto text-muted-foreground" />
          )}
        </SectionErrorBoundary>
      </div>
      <SidebarHeartbeatCompanion />
      <SidebarFavorites />
      <UpdateReadyCard />
      <LiveChatInviteCard />
      <SidebarFooter />
    </SidebarContainer>
  );
}
