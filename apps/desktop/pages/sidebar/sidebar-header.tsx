/*
 * Draws a draggable title bar strip with search and the filter menu, and the New Session button
 * below it. Its props are exactly those of SessionFilterMenu and are handed on untouched. The memo
 * therefore holds only while the parent passes the same filter, grouping and callbacks; a callback
 * made anew in each render would defeat it.
 */
import { Plus, Search } from 'lucide-react';
import { type ComponentProps, memo } from 'react';
import { useActionRegistry } from '../keyboard/action-registry-provider';
import { sessionStore } from '../stores/session/session-store';
import { IconButton } from '../ui/icon-button';
import { WithTooltip } from '../ui/tooltip';
import { SessionFilterMenu } from './session-filter-menu';
import { SidebarRow } from './sidebar-row';

/** The controls above the session list. Memoised, as the list changes several times in every turn. */
export const SidebarHeader = memo(function SidebarHeader(
  filterMenu: ComponentProps<typeof SessionFilterMenu>,
) {
  // Search runs through the registry's execute. New Session only takes its shortcut text from
  // 'app.newChat' and opens the chat through sessionStore directly.
  const { execute, getHotkeyDisplay } = useActionRegistry();
  return (
    <>
      <div className="titlebar-drag flex h-12.5 shrink-0 items-center justify-end gap-1 px-3">
        <IconButton
          size="sm"
          label="Search"
          shortcut={getHotkeyDisplay('app.commandPalette')}
          onClick={() => execute('app.commandPalette')}
        >
          <Search className="size-4" />
        </IconButton>
        <SessionFilterMenu {...filterMenu} />
      </div>
      <div className="shrink-0 px-2 pb-2">
        <WithTooltip content="New Session" shortcut={getHotkeyDisplay('app.newChat')} side="right">
          <SidebarRow
            data-tutorial="new-chat-button"
            className="rounded-lg bg-card font-medium text-foreground shadow-minimal"
            // The focus stays until the new chat's composer takes it.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => void sessionStore.openNewChat()}
          >
            <Plus />
            New Session
          </SidebarRow>
        </WithTooltip>
      </div>
    </>
  );
});
