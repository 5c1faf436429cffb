/*
 * Draws one workspace in the heartbeat settings: a line that folds open, a switch, and the panel
 * with the workspace's own fields. Whether it is enabled is read from the settings passed in, not
 * kept here, so the switch moves only when the record does. The values shown are the stored
 * settings resolved for this workspace. They go to the status line and the panel, both of which
 * are mounted only while the workspace is enabled.
 */
import type { HeartbeatSettings } from '@ostral/core/heartbeat/heartbeat-settings';
import { resolveHeartbeatSettings } from '@ostral/core/heartbeat/resolve-settings';
import {
  disableHeartbeatWorkspace,
  enableHeartbeatWorkspace,
} from '@ostral/core/heartbeat/workspace-activation';
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { cn } from '../../ui/cn';
import { Collapsible } from '../../ui/collapse-transition';
import { SettingsDescription } from '../../ui/settings/settings-row';
import { Switch } from '../../ui/switch';
import { useIsHeartbeatRunning } from '../heartbeat-state';
import { useTick } from '../use-tick';
import { updateHeartbeatSettings } from '../write-settings';
import { timeUntilNextRun } from './schedule-text';
import { HeartbeatWorkspacePanel, type WorkspacePanelProps } from './workspace-panel';

/**
 * A component of its own, so that the timer and the running state redraw this text and not the
 * whole row with its panel.
 */
function EnabledStatus({ workspaceId, cron }: { workspaceId: string; cron: string }) {
  const isRunning = useIsHeartbeatRunning(workspaceId);
  // The count itself is not used. The redraw is what matters, because the wait below is worked out
  // anew each time. During a run the text holds no time, so the timer rests.
  useTick(30_000, !isRunning);
  if (isRunning) return 'Running now';
  const wait = timeUntilNextRun(cron);
  // With no wait to show, the line falls back to a plain "Scheduled" instead of an unfinished
  // sentence.
  return wait ? `Next run in ${wait}` : 'Scheduled';
}

interface WorkspaceRowProps extends Pick<WorkspacePanelProps, 'workspace'> {
  settings: HeartbeatSettings;
  defaultOpen: boolean;
}

export function HeartbeatWorkspaceRow({ workspace, settings, defaultOpen }: WorkspaceRowProps) {
  // `defaultOpen` counts only on the first render. A later change of the prop neither opens nor
  // folds the row.
  const [isOpen, setOpen] = useState(defaultOpen);
  const isEnabled = settings.workspaceIds.includes(workspace.id);
  const effective = resolveHeartbeatSettings(settings, workspace.id, settings.defaults);

  function setEnabled(enabled: boolean): void {
    const turn = enabled ? enableHeartbeatWorkspace : disableHeartbeatWorkspace;
    // The change is applied to the record held when its turn in the write queue comes, not to the
    // `settings` of this render. Switching two workspaces on in quick succession therefore keeps
    // both.
    updateHeartbeatSettings((latest) => turn(latest, workspace.id));
  }

  return (
    <div>
      <div className="flex items-center gap-4 pr-4">
        <button
          type="button"
          aria-description={`Expand heartbeat settings for ${workspace.name}`}
          aria-expanded={isOpen}
          className="flex min-w-0 flex-1 cursor-pointer items-center gap-2.5 rounded-xl px-4 py-3.5 text-left -outline-offset-2"
          onClick={() => setOpen(!isOpen)}
        >
          <ChevronRight
            className={cn(
              'size-4 shrink-0 text-muted-foreground transition-transform',
              isOpen && 'rotate-90',
            )}
          />
          <span className="min-w-0">
            <span className="block truncate font-medium text-sm">{workspace.name}</span>
            <SettingsDescription>
              {isEnabled ? <EnabledStatus workspaceId={workspace.id} cron={effective.cron} /> : 'Disabled'}
            </SettingsDescription>
          </span>
        </button>
        <Switch
          aria-label={`Heartbeat enabled for ${workspace.name}`}
          checked={isEnabled}
          onCheckedChange={setEnabled}
        />
      </div>
      <Collapsible open={isOpen}>
        <div className="pr-4 pb-4 pl-10.5">
          {isEnabled ? (
            <HeartbeatWorkspacePanel workspace={workspace} effective={effective} />
          ) : (
            <SettingsDescription>
              Enable the toggle above to configure heartbeat for this workspace.
            </SettingsDescription>
          )}
        </div>
      </Collapsible>
    </div>
  );
}
