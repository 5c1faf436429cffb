/*
 * Draws the top of the detail pane, with the automation's identity, its switch and its buttons.
 * The switch and Edit call straight through to the parent, while a run goes through
 * useAsyncAction, whose pending flag decides how the run button looks.
 */
import type { Automation } from '@ostral/core/automations/automation';
import { Play } from 'lucide-react';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { Button } from '../../ui/button';
import { Spinner } from '../../ui/spinner';
import { AutomationIcon } from '../automation-icon';
import { AutomationStatusSwitch } from '../automation-status-switch';

interface AutomationDetailHeaderProps {
  automation: Automation;
  onEnabledChange: (enabled: boolean) => void;
  /**
   * Returns a promise, unlike the other callbacks, so that the hook can tell when the start is
   * over.
   */
  onRun: () => Promise<void>;
  onEdit: () => void;
}

export function AutomationDetailHeader({
  automation,
  onEnabledChange,
  onRun,
  onEdit,
}: AutomationDetailHeaderProps) {
  // While this is pending, the button is disabled, so that a second press cannot start another
  // run.
  const run = useAsyncAction(onRun);
  return (
    <header className="titlebar-no-drag flex flex-wrap items-center gap-3.5">
      <div className="flex size-12 shrink-0 items-center justify-center rounded-xl bg-card shadow-minimal">
        <AutomationIcon icon={automation.icon} className="size-5.5" />
      </div>
      <div className="flex min-w-32 flex-1 flex-col gap-0.5">
        <h2 className="break-words font-semibold text-lg tracking-tight">{automation.name}</h2>
        <AutomationStatusSwitch enabled={automation.enabled} onChange={onEnabledChange} />
      </div>
      <div className="flex gap-2">
        <Button size="sm" disabled={run.pending} aria-busy={run.pending} onClick={() => void run.trigger()}>
          {run.pending ? <Spinner /> : <Play className="size-3.5" />}
          {run.pending ? 'Starting…' : 'Run now'}
        </Button>
        <Button size="sm" variant="outline" onClick={() => onEdit()}>
          Edit
        </Button>
      </div>
    </header>
  );
}
