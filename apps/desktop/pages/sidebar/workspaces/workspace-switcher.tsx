/*
 * Shows the active workspace in a dropdown trigger, lists the workspaces to switch to, and opens a
 * popover for adding one. News about workspaces becomes status dots: the trigger sums up the
 * workspaces other than the active one, and each list item shows its own. The popover is mounted
 * only while isCreating is set, and an effect mirrors that flag into the app store as a fullscreen
 * overlay.
 */
import type { WorkspaceNews } from '@ostral/contract/resources/workspaces';
import type { Workspace } from '@ostral/core/config/stored-config';
import { ChevronDown, Plus } from 'lucide-react';
import { type ComponentProps, useEffect, useState } from 'react';
import { formatHotkey } from '../../keyboard/hotkey';
import { useAppStore } from '../../stores/app/app-store';
import { useResource } from '../../stores/data/data-hooks';
import { useWorkspaces } from '../../stores/workspace/workspace-hooks';
import { appToast } from '../../ui/app-toast';
import { cn } from '../../ui/cn';
import {
  DropdownItem,
  DropdownMenu,
  DropdownPanel,
  DropdownSeparator,
  DropdownTrigger,
} from '../../ui/dropdown-menu';
import { NamedIcon } from '../../ui/icons/named-icon';
import { StatusDot } from '../../ui/status-dot';
import { CreateWorkspacePopover } from './create-workspace-popover';

/**
 * Limits the hints to single digits: index 8 shows mod+9, and a tenth workspace has no hint. The
 * hint is text here; the keys are not bound in this component.
 */
const WORKSPACES_WITH_HOTKEY = 9;

/**
 * Something waiting outranks something unread: one entry with waiting above 0 decides the dot,
 * whatever the others hold. Entries whose waiting is 0 count as unread, and an empty list gives no
 * dot. The place is appended to the label, so it has to begin with its own space.
 */
function dotOf(news: readonly WorkspaceNews[], place = ''): ComponentProps<typeof StatusDot> | undefined {
  if (news.some(({ waiting }) => waiting > 0))
    return { label: `Waiting for you${place}`, className: 'bg-info' };
  return news.length > 0 ? { label: `Unread${place}`, className: 'bg-accent' } : undefined;
}

export function WorkspaceSwitcher() {
  const { workspaces, activeWorkspaceId, onSelectWorkspace, onRefreshWorkspaces } = useWorkspaces();
  const { data: news } = useResource('workspaceNews');
  // Undefined while the active id is not in the list, for example before a refresh brings in a new
  // workspace. The label, icon and text below all allow for that.
  const active = workspaces.find(({ id }) => id === activeWorkspaceId);
  // The lists above show those of this one.
  const elsewhere = dotOf(
    news.filter(({ workspaceId }) => workspaceId !== activeWorkspaceId),
    ' in another workspace',
  );
  const label = active ? `Select workspace: ${active.name}` : 'Select workspace';
  const [isCreating, setCreating] = useState(false);

  useEffect(() => {
    if (!isCreating) return;
    // getState fetches the setter without subscribing this component to the store.
    const { setFullscreenOverlayOpen } = useAppStore.getState();
    setFullscreenOverlayOpen(true);
    // Runs when the popover closes and also when the switcher unmounts with it open, so the
    // overlay flag cannot stay set after the popover is gone.
    return () => setFullscreenOverlayOpen(false);
  }, [isCreating]);

  // Closes the popover first, which also clears the overlay flag through the effect. The refresh
  // and the selection are both started without waiting, so the selection must not count on the
  // refreshed list being there.
  function handleCreated({ id, name }: Workspace): void {
    setCreating(false);
    appToast.success(`Created workspace "${name}"`);
    void onRefreshWorkspaces();
    void onSelectWorkspace(id);
  }

  return (
    <>
      <DropdownMenu>
        <DropdownTrigger
          aria-label={elsewhere ? `${label}. ${elsewhere.label}` : label}
          className="focus-ring flex min-w-0 flex-1 items-center gap-2 pr-3 pl-4.5 text-left font-medium text-sm ring-inset transition-colors hover:bg-foreground/5 data-[state=open]:bg-foreground/8"
        >
          <NamedIcon name={active?.icon} className="size-4 shrink-0 text-muted-foreground" />
          <span className="flex-1 truncate">{active?.name ?? 'Select workspace'}</span>
          {elsewhere && <StatusDot {...elsewhere} />}
          <ChevronDown className="size-3.5 shrink-0 text-muted-foreground" />
        </DropdownTrigger>
        <DropdownPanel
          align="start"
          alignOffset={12}
          className="w-[calc(var(--radix-dropdown-menu-trigger-width)+25px)]"
        >
          {workspaces.map(({ id, name, icon }, index) => {
            // Filters the news down to this workspace, so the label needs no place. The active
            // workspace gets its dot here too, though the trigger leaves it out.
            const dot = dotOf(news.filter(({ workspaceId }) => workspaceId === id));
            return (
              <DropdownItem
                key={id}
                className={cn(id === activeWorkspaceId && 'bg-foreground/8')}
                onSelect={() => void onSelectWorkspace(id)}
              >
                <NamedIcon name={icon} />
                <span className="flex-1 truncate">{name}</span>
                {dot && <StatusDot {...dot} />}
                {index < WORKSPACES_WITH_HOTKEY && (
                  <span className="text-muted-foreground text-xs">{formatHotkey(`mod+${index + 1}`)}</span>
                )}
              </DropdownItem>
            );
          })}
          <DropdownSeparator />
          <DropdownItem onSelect={() => setCreating(true)}>
            <Plus />
            Add Workspace…
          </DropdownItem>
        </DropdownPanel>
      </DropdownMenu>
      {isCreating && (
        <CreateWorkspacePopover
          usedIcons={workspaces.flatMap(({ icon }) => icon ?? [])}
          onWorkspaceCreated={handleCreated}
          onClose={() => setCreating(false)}
        />
      )}
    </>
  );
}
