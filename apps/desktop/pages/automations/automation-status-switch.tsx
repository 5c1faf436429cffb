/*
 * Pairs a switch with a word for its position. It keeps no state: a toggle only calls `onChange`,
 * and both parts change once the parent passes a new `enabled`.
 */
import { cn } from '../ui/cn';
import { Switch } from '../ui/switch';

export function AutomationStatusSwitch({
  enabled,
  onChange,
}: {
  enabled: boolean;
  onChange: (enabled: boolean) => void;
}) {
  return (
    <span className="flex items-center gap-2">
      <Switch aria-label="Run on schedule" checked={enabled} onCheckedChange={onChange} />
      <span
        className={cn('w-12 font-medium text-sm', enabled ? 'text-success-text' : 'text-muted-foreground')}
      >
        {enabled ? 'Active' : 'Paused'}
      </span>
    </span>
  );
}
