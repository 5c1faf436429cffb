/*
 * Two one-line notices in a common style, one for an API outage and one for disabled telemetry.
 * Each decides for itself whether to appear and renders nothing otherwise, so a parent can place
 * them without conditions.
 */
import { EyeOff, Info, X } from 'lucide-react';
import { useApiOutageStore } from '../../stores/session/api-outage-store';
import { isTelemetryDisabled } from '../../telemetry/renderer-telemetry';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';

/**
 * Shared layout; each banner adds its own colours.
 */
const BANNER = 'mb-1.5 flex h-8 shrink-0 items-center gap-2 rounded-lg px-3 text-xs';

export function ApiOutageBanner() {
  // Both the flag and its dismissal live in the store, so a dismissal outlasts this component.
  const { isApiOutage, dismissApiOutage } = useApiOutageStore();
  if (!isApiOutage) return null;
  return (
    <div role="status" className={cn(BANNER, 'bg-info/10 pr-1 text-info-text')}>
      <Info className="size-3.5 shrink-0" />
      <span className="flex-1 truncate">
        Anthropic is having trouble. Retry your message, or wait for recovery.
      </span>
      <IconButton label="Dismiss outage banner" size="sm" onClick={dismissApiOutage}>
        <X />
      </IconButton>
    </div>
  );
}

export function TelemetryDisabledBanner() {
  // A plain call and not a subscription: a change would show only at the next render.
  if (!isTelemetryDisabled()) return null;
  return (
    <div role="note" className={cn(BANNER, 'bg-foreground/5 text-muted-foreground')}>
      <EyeOff className="size-3.5 shrink-0" />
      <span className="truncate">Telemetry is disabled for this session.</span>
    </div>
  );
}
