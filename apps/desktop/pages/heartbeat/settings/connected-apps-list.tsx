/*
 * Shows a collapsible list of the apps that a workspace's heartbeat can check. The integrations at
 * hand belong to the active workspace, so the row compares its own workspace with the active one
 * first. On a match it mounts the list, otherwise it tells the user to switch.
 */
import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { SourceIcon } from '../../sources/source-icon';
import { useIntegrations } from '../../stores/data/data-hooks';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { cn } from '../../ui/cn';
import { Collapsible } from '../../ui/collapse-transition';
import { SettingsDescription } from '../../ui/settings/settings-row';

/**
 * Takes no workspace, because `useIntegrations` is called without one. Mount it only for the
 * active workspace, or it would show the apps of another.
 */
function ActiveWorkspaceApps() {
  // One connected account is enough, even if the integration's own status says otherwise. An item
  // with no account list passes by its status alone.
  const apps = useIntegrations().data.filter(
    ({ status, connectedAccounts }) =>
      status === 'connected' || connectedAccounts?.some(({ state }) => state === 'connected'),
  );
  if (apps.length === 0) return <SettingsDescription>No apps connected yet.</SettingsDescription>;
  return (
    <ul className="flex flex-col gap-2 text-sm">
      {apps.map(({ id, name, icon, accountLabel }) => (
        <li key={id} className="flex items-center gap-2">
          <SourceIcon name={name} icon={icon} size="sm" />
          {name}
          <span className="truncate text-muted-foreground">{accountLabel}</span>
        </li>
      ))}
    </ul>
  );
}

export function HeartbeatConnectedAppsList({ workspace }: { workspace: { id: string; name: string } }) {
  const [isOpen, setOpen] = useState(false);
  // Read on each render, so an open row changes between the list and the hint when the user
  // switches workspace, without being closed.
  const isActive = useActiveWorkspaceId() === workspace.id;
  return (
    <div className="pt-3">
      <button
        type="button"
        aria-expanded={isOpen}
        className="flex w-full cursor-pointer items-center justify-between gap-4 rounded-md text-left"
        onClick={() => setOpen(!isOpen)}
      >
        <span>
          <span className="block font-medium text-sm">Connected apps</span>
          <SettingsDescription>
            {isActive
              ? 'The heartbeat checks these apps for actionable items.'
              : `Switch to ${workspace.name} to see its connected apps.`}
          </SettingsDescription>
        </span>
        <ChevronDown
          className={cn('size-4 shrink-0 text-muted-foreground transition-transform', isOpen && 'rotate-180')}
        />
      </button>
      <Collapsible open={isOpen}>
        <div className="pt-3">
          {isActive ? (
            <ActiveWorkspaceApps />
          ) : (
            <SettingsDescription>
              Connected apps for other workspaces are only visible when that workspace is active.
            </SettingsDescription>
          )}
        </div>
      </Collapsible>
    </div>
  );
}
