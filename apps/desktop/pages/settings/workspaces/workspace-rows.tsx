/*
 * Holds the rows of a workspace's settings card for its name, icon, default folder, local MCP
 * servers and identifiers. Changes go through saveWorkspaceSetting, which reports its own
 * failures. The rows keep no copy of a setting: they show what their props say, so a change
 * appears once the parent passes the new value. Their own state covers only what is open or being
 * saved.
 */
import type { Workspace } from '@ostral/core/config/stored-config';
import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { reportActionFailure } from '../../telemetry/report-action-failure';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { Collapsible } from '../../ui/collapse-transition';
import { ConfirmDialog } from '../../ui/confirm-dialog';
import { IconPickerPanel } from '../../ui/icons/icon-picker';
import { NamedIcon } from '../../ui/icons/named-icon';
import { Popover, PopoverTrigger } from '../../ui/popover';
import { SettingsRow, SettingsToggle } from '../../ui/settings/settings-row';
import { WithTooltip } from '../../ui/tooltip';
import { saveWorkspaceSetting } from './save-workspace-setting';

const RENAME_DISABLED = 'Workspace renaming is temporarily disabled';

/**
 * The name is shown but cannot be edited, as the button is always disabled. The span around it is
 * there for the tooltip, since browsers commonly send no pointer events from a disabled button.
 * The description attribute gives screen readers the same reason.
 */
export function WorkspaceNameRow({ name }: { name: string }) {
  return (
    <SettingsRow label="Name" description={name}>
      <WithTooltip content={RENAME_DISABLED}>
        <span>
          <Button variant="outline" size="sm" disabled aria-description={RENAME_DISABLED}>
            Edit
          </Button>
        </span>
      </WithTooltip>
    </SettingsRow>
  );
}

export function WorkspaceIconRow({ workspaceId, icon }: { workspaceId: string; icon?: string }) {
  // Held here and not left to the popover, so that picking an icon can close it.
  const [open, setOpen] = useState(false);
  return (
    <SettingsRow label="Icon">
      <NamedIcon name={icon} className="size-4 text-muted-foreground" />
      <Popover open={open} onOpenChange={setOpen}>
        <PopoverTrigger asChild>
          <Button variant="outline" size="sm">
            Change
          </Button>
        </PopoverTrigger>
        <IconPickerPanel
          align="end"
          selected={icon}
          onSelect={(name) => {
            // Closes at once and does not wait for the save. If the save fails, the user learns of
            // it from the report, and the row still shows the icon from its props.
            setOpen(false);
            void saveWorkspaceSetting(workspaceId, 'icon', name);
          }}
        />
      </Popover>
    </SettingsRow>
  );
}

/**
 * Without a directory, or with an empty one, the row shows the fallback text and hides the Clear
 * button. Clear saves with no value, which removes the setting.
 */
export function WorkingDirectoryRow({ workspaceId, directory }: { workspaceId: string; directory?: string }) {
  const { onOpenFolderDialog } = usePlatformActionsContext();

  async function choose(): Promise<void> {
    try {
      // The action is optional, so path is undefined where the platform offers no folder dialog.
      // Any empty result leaves the current folder as it is.
      const path = await onOpenFolderDialog?.();
      if (path) await saveWorkspaceSetting(workspaceId, 'workingDirectory', path);
    } catch (error) {
      // In practice this is for errors of the folder dialog. A failed save is already caught
      // inside saveWorkspaceSetting and is not reported a second time here.
      reportActionFailure(
        'Failed to change working directory',
        'working_directory_change_failed',
        error,
        "Couldn't change default folder",
      );
    }
  }

  return (
    <SettingsRow label="Default Working Directory" description={directory || 'Not set (uses session folder)'}>
      {directory && (
        <Button
          variant="ghost"
          size="sm"
          onClick={() => void saveWorkspaceSetting(workspaceId, 'workingDirectory')}
        >
          Clear
        </Button>
      )}
      <Button variant="outline" size="sm" onClick={() => void choose()}>
        Change…
      </Button>
    </SettingsRow>
  );
}

/**
 * Turning the servers on saves at once, while turning them off asks first because running sessions
 * may lose tools. The switch is given the stored value, so opening or cancelling the dialog
 * changes nothing about it.
 */
export function LocalMcpToggle({ workspaceId, enabled }: { workspaceId: string; enabled: boolean }) {
  const [confirming, setConfirming] = useState(false);
  // One action serves both directions, so a single pending flag covers the switch and the dialog.
  const { trigger: save, pending } = useAsyncAction(async (value: boolean) => {
    await saveWorkspaceSetting(workspaceId, 'localMcpEnabled', value);
    // Also runs after a failed save, because saveWorkspaceSetting does not throw. The dialog then
    // closes, and the switch keeps showing the stored value. When turning on, the dialog is closed
    // already and this changes nothing.
    setConfirming(false);
  });
  return (
    <>
      <SettingsToggle
        label="Local MCP Servers"
        description="Enable stdio subprocess servers"
        checked={enabled}
        disabled={pending}
        onCheckedChange={(checked) => (checked ? save(true) : setConfirming(true))}
      />
      <ConfirmDialog
        open={confirming}
        onOpenChange={setConfirming}
        title="Disable Local MCP Servers?"
        description="This turns off local stdio MCP servers for this workspace. Existing sessions may lose access to local tools until you turn the setting back on."
        confirmLabel="Disable"
        destructive
        pending={pending}
        onConfirm={() => save(false)}
      />
    </>
  );
}

/**
 * The whole row opens and closes the details, and the chevron only shows which state they are in.
 * The two values are marked as selectable text so that they can be copied.
 */
export function WorkspaceIdentifiers({ workspace }: { workspace: Workspace }) {
  const [open, setOpen] = useState(false);
  return (
    <div>
      <SettingsRow
        label="Identifiers"
        description="Backend workspace ID and local folder"
        onClick={() => setOpen(!open)}
      >
        <ChevronDown
          className={cn('size-4 text-muted-foreground transition-transform', open && 'rotate-180')}
        />
      </SettingsRow>
      <Collapsible open={open}>
        <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1.5 px-4 pt-1 pb-3.5 text-xs">
          <dt className="text-muted-foreground">Backend workspace ID</dt>
          <dd className="wrap-anywhere select-text font-mono">{workspace.id}</dd>
          <dt className="text-muted-foreground">Local folder</dt>
          <dd className="wrap-anywhere select-text font-mono">{workspace.rootPath}</dd>
        </dl>
      </Collapsible>
    </div>
  );
}
