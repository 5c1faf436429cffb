import { type ComponentProps, type ReactNode, useMemo, useRef } from 'react';
import { CommandPalette } from '../../command-palette/command-palette';
import { FindInPageBar } from '../../command-palette/find/find-in-page-bar';
import type { RichInputHandle } from '../../composer/rich-input/rich-input-handle';
import { useRouteViewState } from '../../keyboard/use-route-view-state';
import { isMac } from '../../platform/is-mac';
import { useActiveSession } from '../../session-list/use-active-session';
import { useSessionFilter } from '../../session-list/use-session-filter';
import { ChatInputRefContext } from '../../session-page/chat-input-ref-context';
import { Sidebar } from '../../sidebar/sidebar';
import { SidebarToggle } from '../../sidebar/sidebar-toggle';
import { CreateWorkflowContext } from '../../skills/create-workflow-context';
import { useAppStore } from '../../stores/app/app-store';
import { cn } from '../../ui/cn';
import { StoplightContext } from '../../ui/page-header';
import { ApiOutageBanner, TelemetryDisabledBanner } from '../banners/status-banners';
import { startCreateWorkflowChat } from './start-create-workflow-chat';
import { useWindowShortcuts } from './use-window-shortcuts';

/** Both follow the sessions, which change several times in every turn. The rest of the layout need not. */
function SidebarWithShortcuts(props: Omit<ComponentProps<typeof Sidebar>, 'sessions'>) {
  const active = useActiveSession();
  const sessions = useSessionFilter({ ...active, isSessionsView: useRouteViewState().isSessionsView });
  useWindowShortcuts(active, sessions);
  return <Sidebar {...props} sessions={sessions} />;
}

/** The sidebar, and beside it the pane that shows the routed screen. */
export function AppLayout({ isFocusedMode, children }: { isFocusedMode: boolean; children: ReactNode }) {
  const isSidebarVisible = useAppStore((state) => state.isSidebarVisible);
  const isWindowNarrow = useAppStore((state) => state.isWindowNarrow);
  const toggleSidebar = useAppStore((state) => state.toggleSidebarVisible);
  const focusMode = useAppStore((state) => state.isFocusModeActive) || isFocusedMode;
  const showsSidebar = isSidebarVisible && !focusMode;
  const isCovered = showsSidebar && isWindowNarrow;
  // Without the sidebar, the window buttons or the toggle lie over the content's corner.
  const isCornerTaken = (!showsSidebar || isCovered) && (isMac() || !isFocusedMode);

  const textareaRef = useRef<RichInputHandle>(null);
  const chatInput = useMemo(() => ({ textareaRef }), []);

  return (
    <ChatInputRefContext value={chatInput}>
      <div className="sidebar-surface relative flex min-h-0 flex-1">
        <SidebarWithShortcuts isShown={showsSidebar} onFocusChatInput={() => textareaRef.current?.focus()} />
        <div
          className={cn('flex min-w-0 flex-1 flex-col bg-paper', isCovered && 'isolate')}
          onPointerDownCapture={isCovered ? toggleSidebar : undefined}
          // What Tab reaches next must not lie hidden.
          onFocusCapture={isCovered ? toggleSidebar : undefined}
        >
          <div className={cn(isCornerTaken && (isMac() ? 'pl-28' : 'pl-11'))}>
            <ApiOutageBanner />
            <TelemetryDisabledBanner />
          </div>
          <main className="flex min-h-0 flex-1">
            <StoplightContext value={isCornerTaken}>
              <CreateWorkflowContext value={startCreateWorkflowChat}>{children}</CreateWorkflowContext>
            </StoplightContext>
          </main>
        </div>
        {/* Also in focus mode, which outlasts a restart: its key alone would be the only way back. */}
        {!isFocusedMode && <SidebarToggle isSidebarVisible={showsSidebar} onToggle={toggleSidebar} />}
      </div>
      <CommandPalette />
      <FindInPageBar />
    </ChatInputRefContext>
  );
}
